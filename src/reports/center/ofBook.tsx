import type { ComponentType } from 'react'
import type { BookProps } from '@/finance/ledger/books'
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
