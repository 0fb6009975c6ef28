/*
 * Turns a stored statement into the texts that its reader sees. Amounts become formatted money,
 * days become written dates, and missing values become dashes. The running balance is worked out
 * here from the opening balance and the lines, while the summary shows the stored totals as they
 * are.
 */
import { capitalised } from '@/shared/capitals'
import { MONTHS } from '@/shared/officeText'
import { formatMoney, roundCents } from '../../shared/money'

interface Party {
  name: string | null
  phone: string | null
  email: string | null
}

/** A client's statement. Screen, paper and e-mail say the same, and take their lines from here. */
export interface Statement {
  id: string
  statement_date: string
  opening_balance: number | null
  total_invoiced: number | null
  total_paid: number | null
  closing_balance: number | null
  /**
   * Of no certain shape: `statementLines` takes anything but an array as no lines at all.
   */
  line_items: unknown
  issuer: Party | null
  client: (Party & { address: string | null; vat_number: string | null }) | null
}

interface StoredLine {
  date?: string | null
  type?: string | null
  reference?: string | null
  amount?: number | null
}

export interface StatementLine {
  date: string
  type: string
  reference: string
  debit: string
  credit: string
  balance: string
}

/** 05 Mar 2025, of a calendar day. */
export function statementDay(day: string | null | undefined): string {
  // Splits the text instead of making a `Date`, so no time zone can move the day. Month 03 is
  // entry 2 of `MONTHS`; a text without three parts gives a dash.
  const [year, month, date] = (day ?? '').split('-')
  return date ? `${date} ${MONTHS[Number(month) - 1]} ${year}` : '—'
}

export const statementReference = (id: string) => id.slice(0, 8).toUpperCase()

/** Payments lower the balance, all else raises it: what was given back stands there below zero. */
export function statementLines({ opening_balance, line_items }: Statement): StatementLine[] {
  // Carried from line to line, so the stored order of the lines decides each balance shown.
  let balance = Number(opening_balance ?? 0)
  return (Array.isArray(line_items) ? (line_items as StoredLine[]) : []).map(
    ({ date, type, reference, amount }) => {
      const isPayment = type === 'payment'
      const value = Number(amount ?? 0)
      // Rounding at each step keeps floating-point errors from adding up. From 100, a payment of
      // 150 gives -50.
      balance = roundCents(balance + (isPayment ? -value : value))
      return {
        date: statementDay(date),
        type: type ? capitalised(type) : '—',
        reference: reference || '—',
        debit: isPayment ? '' : formatMoney(value),
        credit: isPayment ? formatMoney(value) : '',
        balance: formatMoney(balance),
      }
    },
  )
}

export const statementSummary = (statement: Statement): [label: string, amount: string][] => [
  ['Opening balance', formatMoney(statement.opening_balance)],
  ['Invoiced', formatMoney(statement.total_invoiced)],
  ['Paid', `-${formatMoney(statement.total_paid)}`],
  ['Balance due', formatMoney(statement.closing_balance)],
]

/**
 * Must keep the order in which the statement page fills its cells.
 */
export const STATEMENT_COLUMNS = ['Date', 'Type', 'Reference', 'Debit', 'Credit', 'Balance']

/** The client's own lines under his name. */
export const addressLines = ({ client }: Statement): string[] =>
  [client?.address, client?.vat_number && `VAT: ${client.vat_number}`, client?.email, client?.phone].filter(
    (line): line is string => Boolean(line),
  )

/**
 * An empty e-mail address falls through to the phone number as well, which `??` would not do.
 */
export const closingNote = ({ issuer }: Statement) =>
  `Please settle the outstanding balance by the due date. For queries, contact us at ${issuer?.email || issuer?.phone || '—'}.`
