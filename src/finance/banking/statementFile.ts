import type { ReadCell } from '@/catalogue/import/cellValue'
import {
  autoMapImportHeaders,
  type ColumnMapping,
  type ImportField,
  type ImportRow,
  parserOf,
  validateImportRows,
} from '@/catalogue/import/columns'
import { readMoney } from '@/shared/amounts'
import { type CsvTable, parseLines } from '@/shared/csv'
import { roundCents } from '@/shared/money'

const MONTHS = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']

/** The day first, as banks of the country write it, or the year first: 05/03/2026 is 5 March. */
export function readStatementDay(text: string): string | null {
  const plain = text.trim().toLowerCase()
  const yearFirst = /^(\d{4})([-/.]?)(\d\d)\2(\d\d)(?:[ t]\d\d?:.*)?$/.exec(plain)
  const dayFirst =
    /^(\d\d?)([-/. ])(\d\d?|[a-z]{3,9})\2(\d{4}|\d\d)(?: \d\d?:.*)?$/.exec(plain) ??
    /^(\d\d?)()([a-z]{3,9})(\d{4}|\d\d)$/.exec(plain)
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

/** A number with more digits is that of an account. */
const LARGEST_AMOUNT = 1e10

/** Money out is below zero. */
function readAmount(text: string): number | null {
  const amount = readMoney(text)
  return amount !== null && Math.abs(amount) < LARGEST_AMOUNT ? amount : null
}

const orFault = <Value extends string | number>(value: Value | null, fault: string): ReadCell =>
  value === null ? { fault } : { value }

const amount = {
  type: 'number',
  read: (text) => orFault(readAmount(text), `no amount ("${text}")`),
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
    aliases: ['Debit', 'Debits', 'Debit Amount', 'Withdrawals', 'Paid Out', 'Payments', 'Out (R)'],
    description: 'Where the bank writes two columns',
    ...amount,
  },
  {
    key: 'money_in',
    label: 'Money in',
    aliases: ['Credit', 'Credits', 'Credit Amount', 'Deposits', 'Paid In', 'Receipts', 'In (R)'],
    ...amount,
  },
  {
    key: 'reference',
    label: 'Reference',
    type: 'string',
    aliases: ['Ref', 'Reference Number', 'Transaction Reference', 'Customer Reference'],
    read: (value) => ({ value }),
  },
  {
    key: 'fee',
    label: 'Fee',
    aliases: ['Fees', 'Bank Fee', 'Bank Fees (R)', 'Service Fee', 'Charges'],
    description: 'Taken off with the line',
    ...amount,
  },
  {
    key: 'balance',
    label: 'Balance',
    aliases: ['Running Balance', 'Closing Balance', 'Account Balance', 'Balance (R)', 'Balance (ZAR)'],
    description: 'Proves that no line is missing',
    ...amount,
  },
]

/** As the backend takes it. A line without a day was made on the day of its import. */
export interface StatementLine {
  row: number
  date: string | null
  description: string
  amount: number
  reference: string
  /** What the account held after it, where the file says so. */
  balance: number | null
  raw: string
}

/** A line that no client and no supplier has caused: banks put them between and below the others. */
const NO_TRANSACTION =
  /^(?:sub-?)?totals?\b|^(?:opening|closing|provisional) balance\b|^balance (?:brought|carried) forward|^(?:open|close)$/i

/** Of lines without names, these columns are told by what stands in them. */
type Shape = Partial<Record<'date' | 'amount' | 'balance' | 'description' | 'reference', number>>

const MOST_LINES_LOOKED_AT = 50

/** The columns of which nearly every cell is of that kind. */
function columnsOf(lines: readonly string[][], is: (cell: string) => boolean): number[] {
  const width = Math.max(...lines.map(({ length }) => length))
  return Array.from({ length: width }, (_, column) => column).filter(
    (column) => lines.filter((cells) => is((cells[column] ?? '').trim())).length >= lines.length * 0.9,
  )
}

const isMoney = (cell: string) => /[.,]\d\d$/.test(cell) && readAmount(cell) !== null

/** Whether a column of balances moves by what another one says, whichever end of the statement is the newer one. */
function moves(lines: readonly string[][], balance: number, by: number): boolean {
  const at = (line: number, column: number) => readAmount(lines[line]?.[column] ?? '') ?? Number.NaN
  return lines.slice(1).every((_, line) => {
    const step = at(line + 1, balance) - at(line, balance)
    return Math.min(Math.abs(step - at(line + 1, by)), Math.abs(step + at(line, by))) < 0.005
  })
}

function shapeOf(all: readonly string[][]): Shape {
  const lines = all.filter((cells) => cells.some(readStatementDay)).slice(0, MOST_LINES_LOOKED_AT)
  if (lines.length === 0) return {}
  const [date] = columnsOf(lines, (cell) => readStatementDay(cell) !== null)
  const money = columnsOf(lines, isMoney)
  const balance =
    money.length > 1
      ? money.find((one) => money.some((by) => by !== one && moves(lines, one, by)))
      : undefined
  const amount = money.find((column) => column !== balance)
  const texts = columnsOf(lines, (cell) => /[a-z]/i.test(cell) && readStatementDay(cell) === null)
  const [description, reference] = texts.filter(
    // "HIST" before each line says nothing of it.
    (column) => lines.length === 1 || new Set(lines.map((cells) => cells[column])).size > 1,
  )
  return { date, amount, balance, description, reference }
}

/** The lines of one bank's statements begin with their kind: 2 the account, 3 the period, 5 what was moved. */
const BY_KIND = /^5,['"]Number['"],/m

/** It also quotes by apostrophes, parts what it says of a line in three, and names the year above the lines alone. */
function readByKind(text: string): CsvTable {
  const quoted = text.replace(
    /(^|,)'(.*?)'(?=,|\r?$)/gm,
    (_, before, cell) => `${before}"${cell.replaceAll('"', '""')}"`,
  )
  const file = parserOf(STATEMENT_FIELDS)(quoted)
  const above = parseLines(quoted).slice(0, file.headerRow - 1)
  const days = above.flat().flatMap((cell) => readStatementDay(cell) ?? [])
  const end = days.sort().at(-1) ?? ''
  const dayOf = (text: string) =>
    [Number(end.slice(0, 4)), Number(end.slice(0, 4)) - 1]
      .map((year) => readStatementDay(`${text} ${year}`))
      .find((day) => day !== null && day <= end)
  const moved = file.rows.filter((row) => row['5'] === '5')
  const rows = moved.map((row) => ({
    Date: dayOf(row.Date ?? '') ?? row.Date ?? '',
    Description: [row.Description1, row.Description2, row.Description3].filter(Boolean).join(' '),
    Amount: row.Amount ?? '',
    Balance: row.Balance ?? '',
  }))
  return { ...file, headers: ['Date', 'Description', 'Amount', 'Balance'], rows }
}

/**
 * A statement as the bank's site saves it: with titles above the names of the columns, or without any names. Those are given
 * names by what stands in them, and the user sees which.
 */
export function readStatement(text: string): CsvTable {
  if (BY_KIND.test(text)) return readByKind(text)
  const file = parserOf(STATEMENT_FIELDS)(text)
  const isNamed = Object.keys(autoMapImportHeaders(file.headers, STATEMENT_FIELDS)).length >= 2
  if (isNamed) return file
  const lines = parseLines(text)
  const shape = shapeOf(lines)
  if (shape.date === undefined || shape.amount === undefined) return file
  const names = new Map(Object.entries(shape).map(([key, column]) => [column, key]))
  const width = Math.max(...lines.map(({ length }) => length))
  const headers = Array.from({ length: width }, (_, column) => {
    const field = STATEMENT_FIELDS.find(({ key }) => key === names.get(column))
    return field?.label ?? `Column ${column + 1}`
  })
  const rows = lines.map((cells) =>
    Object.fromEntries(headers.map((header, column) => [header, (cells[column] ?? '').trim()])),
  )
  return { headers, rows, separator: file.separator, headerRow: 0 }
}

/** Says what is missing in a file before its first line is lost or its columns are asked for. */
export function faultOfStatement({ headers, rows }: CsvTable): string | undefined {
  if (headers.length < 3 || rows.length === 0) {
    return 'No valid rows: CSV must have date, description, amount columns'
  }
  if (!Object.keys(autoMapImportHeaders(headers, STATEMENT_FIELDS)).length) {
    return 'Nothing in this file names its columns. Put a line above it: Date,Description,Amount,Reference'
  }
}

export function faultOfColumns({ date, amount, money_out, money_in }: ColumnMapping): string | undefined {
  if (date === undefined) return 'Say which column holds the date'
  if ((amount ?? money_out ?? money_in) === undefined) return 'Say which column holds the amount'
}

/** Every line but the blank ones, titles, totals and balances, with what is wrong with it. */
export async function checkStatement(file: CsvTable, mapping: ColumnMapping): Promise<ImportRow[]> {
  const rows = await validateImportRows(file, mapping, STATEMENT_FIELDS)
  return rows.filter(({ raw, mapped }) => {
    const cells = Object.values(raw).filter(Boolean)
    if (cells.some((cell) => NO_TRANSACTION.test(cell))) return false
    // A title has neither a day nor an amount, and says little.
    const isMoved = ['amount', 'money_in', 'money_out'].some((key) => mapped[key] !== null)
    return mapped.date !== null || isMoved || cells.length >= 3
  })
}

export function statementLines(rows: readonly ImportRow[], separator: string): StatementLine[] {
  return rows
    .filter(({ errors }) => errors.length === 0)
    .map(({ rowNumber, raw, mapped }) => {
      const read = (key: string) => Number(mapped[key] ?? 0)
      return {
        row: rowNumber,
        date: mapped.date as string | null,
        description: String(mapped.description ?? ''),
        // Some banks write a minus in the column of what went out, and others don't. The same goes for their fees.
        amount: roundCents(
          (read('amount') || read('money_in') - Math.abs(read('money_out'))) - Math.abs(read('fee')),
        ),
        reference: String(mapped.reference ?? ''),
        balance: mapped.balance as number | null,
        raw: Object.values(raw).join(separator),
      }
    })
}

/** What the account held before the first of these lines, and whether they lead from there to the last balance. */
export function proveStatement(lines: readonly StatementLine[]): {
  opening: number | null
  isProved: boolean | null
} {
  const held = lines.filter(({ balance }) => balance !== null)
  if (held.length < 2 || held.length < lines.length) return { opening: null, isProved: null }
  const sum = roundCents(lines.reduce((total, { amount }) => total + amount, 0))
  // The newest line stands first or last.
  for (const [first, last] of [
    [lines[0]!, lines.at(-1)!],
    [lines.at(-1)!, lines[0]!],
  ] as const) {
    const opening = roundCents(first.balance! - first.amount)
    if (roundCents(opening + sum) === last.balance) return { opening, isProved: true }
  }
  return { opening: null, isProved: false }
}
