import type { ComponentType } from 'react'
import type { BookProps } from '@/finance/ledger/books'
import { STATEMENT_PAPER } from '@/finance/statements/statementPaper'
import type { ReportPlace } from './catalogue'

/** A section of the finance page as a report: `load: ofBook(() => import('…'))`. */
export const ofBook = (load: () => Promise<{ default: ComponentType<BookProps> }>) => async () => {
  const [{ default: Section }, { JournalEntryDialog }] = await Promise.all([
    load(),
    import('@/finance/ledger/JournalEntryDialog'),
  ])
  return {
    default: ({ customerId, bookId }: ReportPlace) => (
      <>
        <Section key={bookId} bookId={bookId} tenantId={customerId} />
        <JournalEntryDialog />
      </>
    ),
  }
}

/** The same for one of the statements, which heads its paper with its days. */
export const ofStatement = (load: () => Promise<{ default: ComponentType<{ bookId: string }> }>) =>
  ofBook(async () => {
    const { default: Statement } = await load()
    return {
      default: ({ bookId }) => (
        <div id={STATEMENT_PAPER}>
          <Statement bookId={bookId} />
        </div>
      ),
    }
  })
