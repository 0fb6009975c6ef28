import { type ActionReply, askAtTill } from '@/device/terminalProxy'
import { backendNow } from '@/shared/backendClock'
import { roundCents } from '@/shared/money'
import { sastDateString, startOfTradingDayIso } from '@/shared/tradingDay'
import { shortNumber } from '../completion/saleReceipt'
import { findOnDevice, newestFirst, waitingSales } from './deviceSales'
import { type FoundSale, findSales, isCreditNote, soldIn } from './findSales'
import { readStoredSale } from './reprint'

export const RANGES = { today: 'Today', '7days': '7 Days', '30days': '30 Days', all: 'All' }
export type Range = keyof typeof RANGES

const DAYS_BACK: Partial<Record<Range, number>> = { '7days': 7, '30days': 30 }
const DAY_MS = 24 * 60 * 60 * 1000

/** All that one reply holds. The sums count every document all the same. */
const MOST_LISTED = 200
const ANSWER_LIMIT_MS = 8000

type Reply = ActionReply<'find_sales'>
type CreditNote = NonNullable<Reply['refunds']>[number]

export interface RecalledDocuments {
  sales: FoundSale[]
  refunds: CreditNote[]
  totals: NonNullable<Reply['totals']>
}

type PaidSale = NonNullable<CreditNote['paid_sale']>

interface DocumentFacts {
  id: string
  number: string
  date: string
  /** Below zero for a credit note. */
  amount: number
  paymentMethod: string | null
}

/**
 * An invoice is what a sale has sold, a credit note what was refunded. A sale that did both stands behind one of each, so
 * that the rows come to the sums above them.
 */
export type RecallDocument = DocumentFacts &
  (
    | { type: 'invoice'; sale: FoundSale }
    // Without a sale the customer still waits for his money, and only the backend knows the refund itself.
    | { type: 'credit'; sale: PaidSale | null; refund: CreditNote | null }
  )

function startOf(range: Range, now = backendNow().getTime()): string | undefined {
  if (range === 'today') return startOfTradingDayIso(sastDateString(now))
  const days = DAYS_BACK[range]
  return days ? new Date(now - days * DAY_MS).toISOString() : undefined
}

const isVoided = (sale: Pick<PaidSale, 'payment_status'> | null) => sale?.payment_status === 'voided'

const sumOf = (amounts: readonly number[]) => ({
  count: amounts.length,
  total: roundCents(amounts.reduce((sum, amount) => sum + amount, 0)),
})

/** Voided sales are listed, and no money. */
function totalsOf(sales: readonly FoundSale[]): RecalledDocuments['totals'] {
  const paid = sales.filter((sale) => !isVoided(sale))
  return {
    invoices: sumOf(paid.filter((sale) => !isCreditNote(sale)).map(soldIn)),
    credits: sumOf(paid.flatMap(({ credited }) => credited || [])),
  }
}

const added = (one: { count: number; total: number }, other: typeof one) => ({
  count: one.count + other.count,
  total: roundCents(one.total + other.total),
})

/** What the branch has sold and credited, with what still waits on this device. */
export async function readDocuments(branchId: string, range: Range): Promise<RecalledDocuments> {
  const from = startOf(range)
  const fields = { from, withVoided: true, withRefunds: true, limit: MOST_LISTED }
  const options = { timeoutMs: ANSWER_LIMIT_MS }
  const [reply, waiting] = await Promise.all([
    askAtTill('find_sales', branchId, fields, options),
    waitingSales(branchId),
  ])
  const arrived = new Set(reply.sales.map(({ client_sale_id }) => client_sale_id))
  const missing = waiting.filter(
    ({ id, created_at }) => !arrived.has(id) && (!from || Date.parse(created_at) >= Date.parse(from)),
  )
  // The backend counts them already, as refunds for which the customer waits.
  const paidHere = new Map(missing.flatMap((sale) => sale.refundIds.map((id) => [id, sale] as const)))
  const refunds = reply.refunds!.map((refund) => ({
    ...refund,
    paid_sale: refund.paid_sale ?? paidHere.get(refund.id) ?? null,
  }))
  const { invoices, credits } = reply.totals!
  const more = totalsOf(missing)
  const unknown = totalsOf(missing.filter((sale) => !refunds.some(({ paid_sale }) => paid_sale === sale)))
  return {
    sales: newestFirst([...missing, ...reply.sales]),
    refunds,
    totals: { invoices: added(invoices, more.invoices), credits: added(credits, unknown.credits) },
  }
}

/** Refunds are with the backend alone, and "all" is a month: the copies of a busy branch fill a till's memory. */
export async function documentsOnDevice(branchId: string, range: Range): Promise<RecalledDocuments> {
  const filter = {
    from: startOf(range) ?? startOf('30days'),
    withVoided: true,
    limit: Number.POSITIVE_INFINITY,
  }
  const sales = await findOnDevice(branchId, { text: '', day: '', time: '' }, filter)
  return {
    sales: sales.slice(0, MOST_LISTED),
    refunds: [],
    totals: totalsOf(sales),
  }
}

/** For a busy time, of which the list holds only the end. */
export const findDocuments = (branchId: string, range: Range, text: string): Promise<FoundSale[]> =>
  findSales(branchId, { text, day: '', time: '' }, { from: startOf(range), withVoided: true })

export const isCut = ({ sales }: Pick<RecalledDocuments, 'sales'>) => sales.length >= MOST_LISTED

const invoice = (sale: FoundSale): RecallDocument => ({
  type: 'invoice',
  id: sale.id,
  number: sale.order_number || sale.invoice_number || shortNumber(sale.id),
  date: sale.created_at,
  amount: soldIn(sale),
  paymentMethod: sale.payment_method,
  sale,
})

const creditNote = (refund: CreditNote): RecallDocument => ({
  type: 'credit',
  id: refund.id,
  number: refund.refund_number || `REF-${refund.id.slice(0, 6)}`,
  date: refund.created_at,
  amount: -refund.total_amount,
  // As it was paid out, or corrected since.
  paymentMethod: refund.paid_sale?.payment_method ?? refund.payment_method,
  sale: refund.paid_sale ?? null,
  refund,
})

/** Of a sale whose refunds aren't known here. */
const creditNoteOf = (sale: FoundSale): RecallDocument => ({
  type: 'credit',
  id: `credit ${sale.id}`,
  number: sale.credit_note || sale.order_number || shortNumber(sale.id),
  date: sale.created_at,
  amount: -sale.credited,
  paymentMethod: sale.payment_method,
  sale,
  refund: null,
})

const searchedTexts = (document: RecallDocument) => [
  document.number,
  document.paymentMethod,
  document.sale?.order_number,
  document.sale?.invoice_number,
  document.type === 'credit' ? document.refund?.order_number : document.sale.customer_name,
]

/** The newest first. */
export function listDocuments(
  { sales, refunds }: Pick<RecalledDocuments, 'sales' | 'refunds'>,
  text: string,
): RecallDocument[] {
  const wanted = text.trim().toLowerCase()
  const known = new Set(refunds.map(({ paid_sale }) => paid_sale?.id))
  const documents = [
    ...sales.filter((sale) => !isCreditNote(sale)).map(invoice),
    ...sales.filter(({ id, credited }) => credited > 0 && !known.has(id)).map(creditNoteOf),
    ...refunds.map(creditNote),
  ]
  return documents
    .filter((document) =>
      searchedTexts(document).some((value) => (value ?? '').toLowerCase().includes(wanted)),
    )
    .sort((a, b) => Date.parse(b.date) - Date.parse(a.date))
}

export interface DocumentLine {
  name: string
  quantity: number
  unitPrice: number
  subtotal: number
}

export async function readLines(branchId: string, document: RecallDocument): Promise<DocumentLine[]> {
  const { sale } = document
  if (document.type === 'credit' && document.refund?.original_sale_id) {
    const { id, original_sale_id: saleId } = document.refund
    const { refunds } = await askAtTill('read_sale', branchId, { saleId }, { timeoutMs: ANSWER_LIMIT_MS })
    const lines = refunds.find(({ refundId }) => refundId === id)?.lines ?? []
    return lines.map(({ name, quantity, amount }) => ({
      name,
      quantity,
      unitPrice: amount / quantity,
      subtotal: amount,
    }))
  }
  const lines = (sale && (await readStoredSale(branchId, sale))?.items) || []
  if (document.type === 'invoice') {
    return document.sale.credited ? lines.filter(({ subtotal }) => subtotal >= 0) : lines
  }
  return lines
    .filter(({ subtotal }) => subtotal < 0)
    .map((line) => ({ ...line, unitPrice: -line.unitPrice, subtotal: -line.subtotal }))
}
