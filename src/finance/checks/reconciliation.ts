import { backendClient } from '@/core/backendClient'
import type { Period } from './periods'

/** A line of a bank statement that no entry says, or of the ledger that no statement says. */
export interface UnmatchedLine {
  id: string
  date: string
  description: string | null
  reference: string | null
  amount: number
  /** Of a line of the ledger. */
  entry_id: string | null
}

export const unmatchedBankLinesOf = (bookId: string, { from, to }: Period) => ({
  queryKey: ['bank_transactions', 'unmatched', bookId, from, to],
  async queryFn() {
    const { data } = await backendClient
      .rpc('unmatched_bank_lines', { _book_id: bookId, _from: from, _to: to })
      .throwOnError()
    return data as unknown as { accounts: number; lines: UnmatchedLine[] }
  },
})

export interface ClearingAccount {
  id: string
  code: string
  name: string
  balance: number
  /** Lines since the day of the oldest open one, that one's included. */
  entries: number
  oldest_days: number
}

export const clearingAgesOf = (bookId: string) => ({
  queryKey: ['journal_entries', 'clearing', bookId],
  async queryFn() {
    const { data } = await backendClient.rpc('clearing_ages', { _book_id: bookId }).throwOnError()
    return data as unknown as ClearingAccount[]
  },
})

/** A card processor pays out within that many days. */
const SETTLED_WITHIN_DAYS = 3
const VOUCHERS = '1160'

/** Vouchers that nobody has spent yet are owed to customers, however old they are. */
export const isLate = ({ code, balance, oldest_days }: ClearingAccount) =>
  oldest_days > SETTLED_WITHIN_DAYS && !(code === VOUCHERS && balance < 0)

export interface BankedDay {
  id: string
  trading_date: string
  branch: string
  counted: number
  banked: number
  entry_id: string | null
}

export const cashBankingOf = (bookId: string, { from, to }: Period) => ({
  queryKey: ['journal_entries', 'cash-banking', bookId, from, to],
  async queryFn() {
    const { data } = await backendClient
      .rpc('cash_banking_days', { _book_id: bookId, _from: from, _to: to })
      .throwOnError()
    return data as unknown as BankedDay[]
  },
})

/** Above it a variance is more than small change. */
const SMALL_CHANGE = 5

export const needOf = (variance: number) => {
  const amount = Math.abs(variance)
  if (amount < 0.01) return undefined
  return amount < SMALL_CHANGE ? 'soon' : 'now'
}
