import { roundCents } from '@/shared/money'
import { sastDateString, startOfTradingDayIso } from '@/shared/tradingDay'
import { type ActionReply, askAtTill } from '@/terminal/terminalProxy'
import { shortNumber } from '../completion/saleReceipt'
import { findOnDevice, newestFirst, waitingSales } from './deviceSales'
import { type FoundSale, findSales } from './findSales'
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

interface DocumentFacts {
  id: string
  number: string
  date: string
  /** Below zero for a credit note. */
  amount: number
  paymentMethod: string | null
}

export type RecallDocument = DocumentFacts &
  ({ type: 'invoice'; sale: FoundSale } | { type: 'credit'; refund: CreditNote })

function startOf(range: Range, now = Date.now()): string | undefined {
  if (range === 'today') return startOfTradingDayIso(sastDateString(now))
  const days = DAYS_BACK[range]
  return days ? new Date(now - days * DAY_MS).toISOString() : undefined
}

const NO_CREDITS = { count: 0, total: 0 }

/** Voided sales are listed, and no money. */
function sumOf(sales: readonly FoundSale[]) {
  const paid = sales.filter(({ payment_status }) => payment_status !== 'voided')
  return {
    count: paid.length,
    total: roundCents(paid.reduce((sum, { total_amount }) => sum + total_amount, 0)),
  }
}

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
  const { invoices, credits } = reply.totals!
  const more = sumOf(missing)
  return {
    sales: newestFirst([...missing, ...reply.sales]),
    refunds: reply.refunds!,
    totals: {
      invoices: { count: invoices.count + more.count, total: roundCents(invoices.total + more.total) },
      credits,
    },
  }
}

/** Credit notes are with the backend alone, and "all" is a month: the copies of a busy branch fill a till's memory. */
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
    totals: { invoices: sumOf(sales), credits: NO_CREDITS },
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
  amount: sale.total_amount,
  paymentMethod: sale.payment_method,
  sale,
})

const creditNote = (refund: CreditNote): RecallDocument => ({
  type: 'credit',
  id: refund.id,
  number: refund.refund_number || `REF-${refund.id.slice(0, 6)}`,
  date: refund.created_at,
  amount: -refund.total_amount,
  paymentMethod: refund.payment_method,
  refund,
})

const searchedTexts = (document: RecallDocument) => [
  document.number,
  document.paymentMethod,
  ...(document.type === 'credit'
    ? [document.refund.order_number]
    : [document.sale.invoice_number, document.sale.customer_name]),
]

/** The newest first. */
export function listDocuments(
  { sales, refunds }: Pick<RecalledDocuments, 'sales' | 'refunds'>,
  text: string,
): RecallDocument[] {
  const wanted = text.trim().toLowerCase()
  return [...sales.map(invoice), ...refunds.map(creditNote)]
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
  if (document.type === 'invoice') return (await readStoredSale(branchId, document.sale))?.items ?? []
  const { id, original_sale_id: saleId } = document.refund
  if (!saleId) return []
  const { refunds } = await askAtTill('read_sale', branchId, { saleId }, { timeoutMs: ANSWER_LIMIT_MS })
  const lines = refunds.find(({ refundId }) => refundId === id)?.lines ?? []
  return lines.map(({ name, quantity, amount }) => ({
    name,
    quantity,
    unitPrice: amount / quantity,
    subtotal: amount,
  }))
}
