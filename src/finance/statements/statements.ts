import { backendClient } from '@/core/backendClient'
import { type CsvCell, toCsv } from '@/shared/csv'
import { roundCents } from '@/shared/money'
import type { ListFile } from '@/ui/dataTable/saveList'
import { isDebitType, isHeading } from '../ledger/accounts'

/** All sums are debits above zero. */
interface StoreSum {
  branch_id: string | null
  /** Between the two days of the ledger. */
  moved: number
  /** As at the second. Revenue and expenses begin anew with each financial year. */
  balance: number
}

export interface LedgerAccount {
  /** Null for the profit of earlier years, which nobody has posted. */
  id: string | null
  account_code: string
  name: string
  account_type: string
  sub_type: string | null
  stores: StoreSum[]
}

export interface Ledger {
  from: string
  to: string
  year_start: string
  /** Those that have posted. */
  stores: { id: string; name: string }[]
  accounts: LedgerAccount[]
}

/** Without a first day from the beginning of the financial year. */
export async function readLedger(bookId: string, from: string | null, to: string): Promise<Ledger> {
  const { data } = await backendClient
    .rpc('ledger_balances', { _book_id: bookId, _from: from, _to: to })
    .throwOnError()
  return data as unknown as Ledger
}

const COMBINED = 'combined'
const UNALLOCATED = 'unallocated'

export const VIEWS = [
  { value: 'combined', label: 'Combined' },
  { value: 'single', label: 'Single branch' },
  { value: 'split', label: 'Split + Combined' },
] as const
type View = (typeof VIEWS)[number]['value']

export interface StatementColumn {
  /** A store, or one of the two above. */
  key: string
  label: string
}

/** What a book can be split into: the stores that have posted, and what names none. */
export function storeColumns({ stores, accounts }: Ledger): StatementColumn[] {
  const hasOthers = accounts.some((account) => account.stores.some(({ branch_id }) => branch_id === null))
  return [
    ...stores.map(({ id, name }) => ({ key: id, label: name })),
    ...(hasOthers ? [{ key: UNALLOCATED, label: 'Unallocated' }] : []),
  ]
}

/** The book of one store has a balance and nothing to split. */
export function columnsOf(ledger: Ledger, view: View | 'balance', store: string | null): StatementColumn[] {
  const combined = { key: COMBINED, label: view === 'balance' ? 'Balance' : 'Combined' }
  const stores = storeColumns(ledger)
  if (view === 'split') return [...stores, combined]
  return [(view === 'single' && stores.find(({ key }) => key === store)) || combined]
}

/** For links, which can name a store and no more. */
export const storeOf = ({ key }: StatementColumn) => (key === COMBINED || key === UNALLOCATED ? null : key)

/** Above zero is the account's own side. */
export function amountOf(
  account: LedgerAccount,
  sum: 'moved' | 'balance',
  { key }: StatementColumn = { key: COMBINED, label: '' },
): number {
  const debit = account.stores
    .filter(({ branch_id }) => key === COMBINED || (branch_id ?? UNALLOCATED) === key)
    .reduce((total, store) => total + store[sum], 0)
  return roundCents(isDebitType(account.account_type) ? debit : -debit)
}

export interface StatementLine {
  kind: 'section' | 'account' | 'total'
  label: string
  account?: LedgerAccount
  /** One for each column. */
  amounts: number[]
  /** Below zero it is a loss, and coloured like one. */
  isProfit?: boolean
}

const added = (lines: readonly number[][]) =>
  (lines[0] ?? []).map((_, place) => roundCents(lines.reduce((sum, line) => sum + line[place]!, 0)))

const less = (one: readonly number[], other: readonly number[]) =>
  one.map((amount, place) => roundCents(amount - other[place]!))

interface Drawn {
  ledger: Ledger
  columns: readonly StatementColumn[]
}

const accountLines = ({ ledger, columns }: Drawn, sum: 'moved' | 'balance', type?: string) =>
  ledger.accounts
    .filter((account) => !isHeading(account) && (!type || account.account_type === type))
    .map(
      (account): StatementLine => ({
        kind: 'account',
        label: account.name,
        account,
        amounts: columns.map((column) => amountOf(account, sum, column)),
      }),
    )

function section(drawn: Drawn, sum: 'moved' | 'balance', type: string, label: string) {
  const lines = accountLines(drawn, sum, type)
  const amounts = added([drawn.columns.map(() => 0), ...lines.map((line) => line.amounts)])
  return { amounts, lines: [{ kind: 'section', label, amounts } as StatementLine, ...lines] }
}

export function trialBalance(drawn: Drawn): StatementLine[] {
  const lines = accountLines(drawn, 'balance')
  const side = (wanted: 1 | -1) =>
    added([
      drawn.columns.map(() => 0),
      ...lines.map(({ account, amounts }) =>
        amounts.map((amount) =>
          Math.max(0, wanted * (isDebitType(account!.account_type) ? amount : -amount)),
        ),
      ),
    ])
  return [
    ...lines,
    { kind: 'total', label: 'Total Debits', amounts: side(1) },
    { kind: 'total', label: 'Total Credits', amounts: side(-1) },
  ]
}

export function incomeStatement(drawn: Drawn): StatementLine[] {
  const revenue = section(drawn, 'moved', 'revenue', 'Revenue')
  const expenses = section(drawn, 'moved', 'expense', 'Expenses')
  const net = less(revenue.amounts, expenses.amounts)
  return [
    ...revenue.lines,
    ...expenses.lines,
    { kind: 'total', label: 'Net Income', amounts: net, isProfit: true },
  ]
}

export function balanceSheet(drawn: Drawn): StatementLine[] {
  const assets = section(drawn, 'balance', 'asset', 'Assets')
  const liabilities = section(drawn, 'balance', 'liability', 'Liabilities')
  const equity = section(drawn, 'balance', 'equity', 'Equity')
  const profit = less(
    section(drawn, 'balance', 'revenue', '').amounts,
    section(drawn, 'balance', 'expense', '').amounts,
  )
  return [
    ...assets.lines,
    { kind: 'total', label: 'Total Assets', amounts: assets.amounts },
    ...liabilities.lines,
    ...equity.lines,
    { kind: 'total', label: 'Profit of This Year', amounts: profit, isProfit: true },
    {
      kind: 'total',
      label: 'Total Liabilities & Equity',
      amounts: added([liabilities.amounts, equity.amounts, profit]),
    },
  ]
}

/** Other programs read these files: plain lines, and amounts with two decimals. */
export const statementFile = (name: string, lines: readonly (readonly CsvCell[])[]): ListFile => ({
  name: `${name}.csv`,
  csv: toCsv(lines, { byteOrderMark: false, lineEnd: '\n' }),
})

export const cents = (amount: number) => amount.toFixed(2)

export const trialBalanceFile = ({ ledger, columns }: Drawn) => [
  ['Trial_Balance'],
  ['Code', 'Account', ...columns.map(({ label }) => label)],
  ...accountLines({ ledger, columns }, 'balance').map(({ account, label, amounts }) => [
    account!.account_code,
    label,
    ...amounts.map(cents),
  ]),
]
