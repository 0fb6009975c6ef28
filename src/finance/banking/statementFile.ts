import type { ReadCell } from '@/catalogue/import/cellValue'
import {
  type ColumnMapping,
  type ImportField,
  type ImportRow,
  validateImportRows,
} from '@/catalogue/import/columns'
import type { CsvTable } from '@/shared/csv'
import { roundCents } from '@/shared/money'

const MONTHS = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']

/** The day first, as banks of the country write it, or the year first: 05/03/2026 is 5 March. */
export function readStatementDay(text: string): string | null {
  const plain = text.trim().toLowerCase()
  const yearFirst = /^(\d{4})([-/.]?)(\d\d)\2(\d\d)(?:[ t]\d\d?:.*)?$/.exec(plain)
  const dayFirst = /^(\d\d?)([-/. ])(\d\d?|[a-z]{3,9})\2(\d{4}|\d\d)(?: \d\d?:.*)?$/.exec(plain)
  const [year, month, date] = yearFirst
    ? [yearFirst[1]!, yearFirst[3]!, yearFirst[4]!]
    : [dayFirst?.[4] ?? '', dayFirst?.[3] ?? '', dayFirst?.[1] ?? '']
  const named = MONTHS.indexOf(month.slice(0, 3)) + 1
  const day = [year.padStart(4, '20'), String(named || month).padStart(2, '0'), date.padStart(2, '0')].join(
    '-',
  )
  // Browsers take 30 February for 1 March.
  const midnight = new Date(`${day}T00:00:00Z`)
  return !Number.isNaN(midnight.getTime()) && midnight.toISOString().startsWith(day) ? day : null
}

const AMOUNT = /^([+-]?) ?(?:zar|r)? ?([+-]?) ?([\d][\d ,.']*|[.,]\d\d?) ?(-?)$/i
const IN_BRACKETS = /^\((.*)\)$/

/** Money has two decimals at most, so a comma before three digits parts the thousands. */
const DIGITS = /^(\d*|\d{1,3}(?:([ ,.'])\d{3})(?:\2\d{3})*)(?:([.,])(\d{1,2}))?$/

/** A number with more digits is that of an account. */
const LARGEST_AMOUNT = 1e10

/** Money out is below zero: by a minus before or behind it, or in brackets. Null for what could mean two amounts. */
export function readStatementAmount(text: string): number | null {
  const plain = text.replace(/\s+/g, ' ').trim()
  const inner = IN_BRACKETS.exec(plain)?.[1]?.trim()
  const [, before, between, written = '', behind] = AMOUNT.exec(inner ?? plain) ?? []
  const [, whole, group, point, cents = ''] = DIGITS.exec(written.trim()) ?? []
  const signs = [before, between, behind, inner !== undefined && '-'].filter(Boolean)
  if (!written || whole === undefined || signs.length > 1 || group === (point ?? '.')) return null
  const amount = Number(`${whole.replace(/\D/g, '') || 0}.${cents || 0}`)
  if (amount >= LARGEST_AMOUNT) return null
  return signs[0] === '-' ? -amount : amount
}

const orFault = <Value extends string | number>(value: Value | null, fault: string): ReadCell =>
  value === null ? { fault } : { value }

const amount = {
  type: 'number',
  read: (text) => orFault(readStatementAmount(text), `no amount ("${text}")`),
} as const satisfies Partial<ImportField>

export const STATEMENT_FIELDS: readonly ImportField[] = [
  {
    key: 'date',
    label: 'Date',
    type: 'date',
    aliases: ['Transaction Date', 'Posting Date', 'Value Date', 'Effective Date'],
    description: 'The day first, or the year: 05/03/2026 is 5 March',
    read: (text) => orFault(readStatementDay(text), `no day ("${text}")`),
  },
  {
    key: 'description',
    label: 'Description',
    type: 'string',
    aliases: ['Transaction Description', 'Details', 'Narrative', 'Narration', 'Particulars'],
    read: (value) => ({ value }),
  },
  {
    key: 'amount',
    label: 'Amount',
    aliases: ['Transaction Amount', 'Amount (R)', 'Amount (ZAR)', 'Value'],
    description: 'Money out is below zero',
    ...amount,
  },
  {
    key: 'money_out',
    label: 'Money out',
    aliases: ['Debit', 'Debits', 'Debit Amount', 'Withdrawals', 'Paid Out', 'Payments'],
    description: 'Where the bank writes two columns',
    ...amount,
  },
  {
    key: 'money_in',
    label: 'Money in',
    aliases: ['Credit', 'Credits', 'Credit Amount', 'Deposits', 'Paid In', 'Receipts'],
    ...amount,
  },
  {
    key: 'reference',
    label: 'Reference',
    type: 'string',
    aliases: ['Ref', 'Reference Number', 'Transaction Reference', 'Customer Reference'],
    read: (value) => ({ value }),
  },
]

/** As the backend takes it. A line without a day was made on the day of its import. */
export interface StatementLine {
  row: number
  date: string | null
  description: string
  amount: number
  reference: string
  raw: string
}

/** Says what is missing in a file before its first line is lost or its columns are asked for. */
export function faultOfStatement({ headers, rows }: CsvTable): string | undefined {
  const isLine = headers.some(readStatementDay) && headers.some((cell) => readStatementAmount(cell) !== null)
  if (isLine) {
    return 'The first line is a transaction. Put a line above it that names the columns: Date,Description,Amount,Reference'
  }
  if (headers.length < 3 || rows.length === 0) {
    return 'No valid rows: CSV must have date, description, amount columns'
  }
}

export function faultOfColumns({ date, amount, money_out, money_in }: ColumnMapping): string | undefined {
  if (date === undefined) return 'Say which column holds the date'
  if ((amount ?? money_out ?? money_in) === undefined) return 'Say which column holds the amount'
}

/** Every line but the blank ones, with what is wrong with it. */
export async function checkStatement(file: CsvTable, mapping: ColumnMapping): Promise<ImportRow[]> {
  const rows = await validateImportRows(file, mapping, STATEMENT_FIELDS)
  return rows.filter(({ raw }) => Object.values(raw).some(Boolean))
}

export function statementLines(rows: readonly ImportRow[], separator: string): StatementLine[] {
  return rows
    .filter(({ errors }) => errors.length === 0)
    .map(({ rowNumber, raw, mapped }) => ({
      row: rowNumber,
      date: mapped.date as string | null,
      description: String(mapped.description ?? ''),
      // Some banks write a minus in the column of what went out, and others don't.
      amount: roundCents(
        Number(mapped.amount ?? 0) || Number(mapped.money_in ?? 0) - Math.abs(Number(mapped.money_out ?? 0)),
      ),
      reference: String(mapped.reference ?? ''),
      raw: Object.values(raw).join(separator),
    }))
}
