import { formatMoney } from '../../shared/money'
import type { A4Document, A4Line, DocumentAddress, DocumentParty, PrintedIdentifier } from './a4Document'

export const formatDocumentAmount = (amount: unknown): string =>
  formatMoney(amount, { prefix: '', grouped: true })

export function formatDocumentQuantity(quantity: unknown): string {
  const number = Number(quantity) || 0
  return Number.isInteger(number) ? String(number) : formatDocumentAmount(number)
}

const DAY = { day: '2-digit', month: 'short', year: 'numeric' } as const
/** A calendar date is that day everywhere; a moment falls on the day of the business. */
const CALENDAR_DAY = new Intl.DateTimeFormat('en-ZA', { ...DAY, timeZone: 'UTC' })
const TRADING_DAY = new Intl.DateTimeFormat('en-ZA', { ...DAY, timeZone: 'Africa/Johannesburg' })

export function formatDocumentDate(date: string | null | undefined): string {
  if (!date) return ''
  const moment = new Date(date)
  if (Number.isNaN(moment.getTime())) return date
  return (/^\d{4}-\d\d-\d\d$/.test(date) ? CALENDAR_DAY : TRADING_DAY).format(moment)
}

export function addressLines(address: DocumentAddress | null): string[] {
  if (!address) return []
  const { line1, line2, city, province, postal_code, country } = address
  const town = [city, province].filter((part) => part?.trim()).join(', ')
  return [line1, line2, town, postal_code, country].flatMap((part) => (part?.trim() ? [part.trim()] : []))
}

/** What stands under a party's name, but for its numbers. */
export const contactLines = ({ address, phone, email }: DocumentParty): string[] => [
  ...addressLines(address),
  ...(phone ? [`Tel: ${phone}`] : []),
  ...(email ? [email] : []),
]

/** In parentheses behind an identifier that has a date; empty without one. */
export function identifierNote({ issued_at, expires_at }: PrintedIdentifier): string {
  const dates = [
    issued_at && `Issued ${formatDocumentDate(issued_at)}`,
    expires_at && `Expires ${formatDocumentDate(expires_at)}`,
  ].filter(Boolean)
  return dates.length > 0 ? ` (${dates.join(' · ')})` : ''
}

/** The serial numbers and batches of a line, as far as its layout shows them. */
export function unitChips({ units }: A4Line, { layout }: Pick<A4Document, 'layout'>): string[] {
  return units.flatMap(({ serial, unit_number, batch_number, expiry_date }) => {
    const unit = layout.show_unit_serials && (serial || unit_number)
    const expiry = expiry_date ? ` · exp ${formatDocumentDate(expiry_date)}` : ''
    const batch = layout.show_batch_expiry && batch_number
    return [...(unit ? [`S/N ${unit}`] : []), ...(batch ? [`Batch ${batch}${expiry}`] : [])]
  })
}

export const bankLines = ({ bank }: A4Document): [label: string, value: string][] =>
  bank
    ? (
        [
          ['Account name:', bank.name],
          ['Bank:', bank.bank_name],
          ['Account number:', bank.account_number],
          ['Branch code:', bank.branch_code],
          ['Reference:', bank.reference],
        ] as const
      ).flatMap(([label, value]) => (value ? [[label, value]] : []))
    : []

/** The money at the end of a document; the last line is what is to be paid. */
export function totalLines({ totals, charges_vat }: A4Document): [label: string, amount: string][] {
  const total = formatDocumentAmount(totals.totalIncl)
  if (!charges_vat) return [['Total', total]]
  return [
    ['Subtotal (excl VAT)', formatDocumentAmount(totals.subtotalExcl)],
    ...totals.vatGroups.map(({ rate, vat }): [string, string] => [
      `VAT @ ${rate}%`,
      formatDocumentAmount(vat),
    ]),
    ['Total (incl VAT)', total],
  ]
}

/** The heads of the table of lines. A delivery note names no prices. */
export const columnsOf = ({
  doc_type,
  charges_vat,
}: Pick<A4Document, 'doc_type' | 'charges_vat'>): string[] => {
  const basis = charges_vat ? ' (excl)' : ''
  const money = doc_type === 'delivery_note' ? [] : [`Unit price${basis}`, `Line total${basis}`]
  return ['#', 'Description', 'Code', 'Qty', ...money]
}

export const SIGNED_LINES = ['Received by (printed name)', 'Signature', 'Date'] as const
