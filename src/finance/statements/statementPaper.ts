import { day } from '@/shared/officeText'
import { useBookPaper } from '../ledger/bookPaper'

/** The element that is printed, whichever statement it holds. */
export const STATEMENT_PAPER = 'report-afs'
export const STATEMENT_TITLE = 'Financial Reports'

/** Heads the paper with what stands open, and for when. */
export function useStatementPaper(bookId: string, subtitle: string, to?: string, from?: string): void {
  useBookPaper({
    ...{ id: STATEMENT_PAPER, title: STATEMENT_TITLE, bookId, subtitle },
    period: to && (from ? `${day(from)} to ${day(to)}` : `As at ${day(to)}`),
  })
}
