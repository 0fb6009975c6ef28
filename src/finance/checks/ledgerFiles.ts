import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { type CsvCell, toCsv } from '@/shared/csv'
import { roundCents } from '@/shared/money'
import { addDays } from '@/shared/tradingDay'
import { isDebitType } from '../ledger/accounts'

/** Accountants' programs read these files: plain line ends, no mark, and names always in quotes. */
const csvWith = (quotes: boolean[]) => ({ byteOrderMark: false, lineEnd: '\n' as const, quotes })

interface Account {
  account_code: string
  name: string
  account_type: string
  balance: number
}

/** An account holds its balance on its own side; below zero it stands on the other. */
export function trialBalanceCsv(accounts: readonly Account[]): string {
  const rows = accounts.map(({ account_code, name, account_type, balance }) => {
    const isDebit = isDebitType(account_type) === balance >= 0
    const amount = Math.abs(balance)
    return { account_code, name, account_type, debit: isDebit ? amount : 0, credit: isDebit ? 0 : amount }
  })
  const total = (side: 'debit' | 'credit') => roundCents(rows.reduce((sum, row) => sum + row[side], 0))
  const head = toCsv([['Account Code', 'Account Name', 'Type', 'Debit', 'Credit']], csvWith([]))
  const lines: CsvCell[][] = rows.map((row) => [
    row.account_code,
    row.name,
    row.account_type,
    row.debit.toFixed(2),
    row.credit.toFixed(2),
  ])
  const foot = toCsv([['', 'TOTAL', '', total('debit').toFixed(2), total('credit').toFixed(2)]], csvWith([]))
  return [head, ...(lines.length ? [toCsv(lines, csvWith([false, true]))] : []), foot].join('\n')
}

/** An account that is no longer used still has its part in the balance. */
export async function readTrialBalance(bookId: string): Promise<string> {
  const accounts = await readAllPages((from, to) =>
    backendClient
      .from('accounts')
      .select('account_code, name, account_type, balance')
      .eq('book_id', bookId)
      .or('is_active.eq.true,balance.neq.0')
      .order('account_code')
      .range(from, to),
  )
  return trialBalanceCsv(accounts)
}

const DETAIL_HEAD = [
  'Date',
  'Entry #',
  'Reference',
  'Description',
  'Account Code',
  'Account Name',
  'Debit',
  'Credit',
  'Line Description',
]
const DETAIL_QUOTES = [false, false, false, true, false, true, false, false, true]

/** Of "YYYY-MM". */
function daysOf(month: string): string[] {
  const days = new Date(Date.UTC(+month.slice(0, 4), +month.slice(5), 0)).getUTCDate()
  return Array.from({ length: days }, (_, before) => addDays(`${month}-01`, before))
}

/** The lines of some months, "YYYY-MM", read day by day: a busy company posts ten thousand on each. */
export async function readGlDetail(bookId: string, months: readonly string[]): Promise<Blob> {
  const parts = [toCsv([DETAIL_HEAD], csvWith([]))]
  const days = months.toSorted().flatMap(daysOf)
  for (const day of days) {
    const { data } = await backendClient
      .rpc('ledger_detail', { _book_id: bookId, _from: day, _to: day })
      .throwOnError()
    const lines = data as CsvCell[][]
    if (lines.length > 0) parts.push('\n', toCsv(lines, csvWith(DETAIL_QUOTES)))
  }
  return new Blob(parts, { type: 'text/csv;charset=utf-8' })
}
