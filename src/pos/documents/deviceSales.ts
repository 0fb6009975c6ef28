import { isLineHanging } from '@/core/connectivity/patience'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import {
  type CachedSale,
  type CachedSaleItems,
  countsAsSold,
  toCachedSaleRow,
} from '@/device/history/cachedSales'
import { cachedSalesSince } from '@/device/history/readSales'
import { isQueuedSale, isWaiting, type QueuedSale } from '@/device/queue/queueRecords'
import type { ReceiptItem } from '@/sale/receiptData'
import { roundCents } from '@/shared/money'
import { readStoredCatalogue } from '@/terminal/catalogue/storedCatalogue'
import { readWholeQueue } from '@/terminal/queue/emergencySales'
import { shortNumber } from '../completion/saleReceipt'
import {
  amountIn,
  during,
  type FoundSale,
  findSales,
  numberIn,
  type SaleFilter,
  type Wanted,
} from './findSales'
import type { StoredSale } from './storedReceipt'

/*
 * What this device knows of its branch's sales: those that still wait here, which the backend has never heard of, and
 * copies of the latest others, which do while there is no line.
 */

const DAY_MS = 24 * 60 * 60 * 1000
/** As far back as the backend looks for a part of a number. A busy branch sells 18,000 times in that time. */
const LOOKED_THROUGH_MS = 31 * DAY_MS
/** The latest ones are found without all that. */
const LATELY_MS = 7 * DAY_MS
const SHOWN = 50

/** Nobody will answer, or not soon. */
export const isCutOff = () => !navigator.onLine || isLineHanging()

export const isWaitingHere = ({ payment_status }: Pick<FoundSale, 'payment_status'>) =>
  payment_status === 'queued'

/** Copies have no refunds beside them: what they paid out shows only where more was given back than sold. */
const found = (sale: CachedSale, credited = Math.max(-sale.total_amount, 0)): FoundSale => ({
  ...sale,
  refunded: 0,
  is_refund_waiting: false,
  credited,
  credit_note: null,
})

const rowOf = ({ id, sale, created_at, discarded }: QueuedSale) =>
  toCachedSaleRow({
    ...sale,
    id,
    created_at: sale.created_at ?? created_at,
    client_sale_id: id,
    payment_status: discarded ? 'voided' : 'queued',
  } as Parameters<typeof toCachedSaleRow>[0])

async function readWaiting(branchId: string): Promise<QueuedSale[]> {
  const queue = await readWholeQueue()
  return queue.filter(
    (record): record is QueuedSale =>
      isQueuedSale(record) && isWaiting(record) && record.sale.branch_id === branchId,
  )
}

/** A sale that arrives is for a moment in several lists. The last one has the say. */
function joined(...lists: FoundSale[][]): FoundSale[] {
  return [...new Map(lists.flat().map((sale) => [sale.client_sale_id ?? sale.id, sale])).values()]
}

export const newestFirst = (sales: readonly FoundSale[]) =>
  sales.toSorted((a, b) => Date.parse(b.created_at) - Date.parse(a.created_at))

function fits(wanted: Wanted, filter: SaleFilter) {
  const text = numberIn(wanted.text).toLowerCase()
  const amount = amountIn(wanted.text)
  const { withVoided, from, to } = { to: null, ...filter, ...during(wanted) }
  const [earliest, latest] = [from ? Date.parse(from) : 0, to ? Date.parse(to) : Number.POSITIVE_INFINITY]
  return (sale: FoundSale): boolean => {
    const at = Date.parse(sale.created_at)
    if (!(at >= earliest && at <= latest)) return false
    if (sale.payment_status === 'voided' ? !withVoided : !countsAsSold(sale)) {
      return false
    }
    const texts = [sale.order_number, sale.invoice_number, sale.customer_name, shortNumber(sale.id)]
    return sale.total_amount === amount || texts.some((value) => value?.toLowerCase().includes(text))
  }
}

interface WaitingSale extends FoundSale {
  /** The refunds that it pays out. */
  refundIds: string[]
}

export const waitingSales = async (branchId: string): Promise<WaitingSale[]> =>
  (await readWaiting(branchId)).map((sale) => {
    const returned = sale.sale_items.reduce((sum, { subtotal }) => sum + Math.min(subtotal ?? 0, 0), 0)
    return { ...found(rowOf(sale), roundCents(-returned)), refundIds: sale.refund_ids ?? [] }
  })

/** The newest first, those that still wait here among them. */
export async function findOnDevice(
  branchId: string,
  wanted: Wanted,
  filter: SaleFilter = {},
): Promise<FoundSale[]> {
  const { from } = { ...filter, ...during(wanted) }
  const since = from ? Date.parse(from) : Date.now() - (wanted.text ? LOOKED_THROUGH_MS : LATELY_MS)
  const copies = (await cachedSalesSince(branchId, since)).map((sale) => found(sale))
  const [ownCopies, arrived] = [copies.filter(isWaitingHere), copies.filter((sale) => !isWaitingHere(sale))]
  const sales = joined(ownCopies, await waitingSales(branchId), arrived)
  return newestFirst(sales.filter(fits(wanted, filter))).slice(0, filter.limit ?? SHOWN)
}

/** What the backend finds, and before it what it can't know of yet. */
export async function findAll(
  branchId: string,
  wanted: Wanted,
  filter: SaleFilter = {},
): Promise<FoundSale[]> {
  const [waiting, sales] = await Promise.all([waitingSales(branchId), findSales(branchId, wanted, filter)])
  const all = joined(waiting.filter(fits(wanted, filter)), sales)
  // What fits a text best stands first.
  return wanted.text ? all : newestFirst(all)
}

/** Null for a sale that this device doesn't know. */
export async function readOnDevice(branchId: string, saleId: string): Promise<StoredSale | null> {
  const waiting = (await readWaiting(branchId)).find(({ id }) => id === saleId)
  const sale = waiting ? rowOf(waiting) : await offlineStorage.get<CachedSale>(STORES.SALES_HISTORY, saleId)
  if (!sale) return null
  const items = waiting?.receipt_items.length ? waiting.receipt_items : await itemsOf(branchId, saleId)
  const isRefund = items.some(({ subtotal }) => subtotal < 0)
  const buyer = waiting?.receipt_buyer
  return { sale, items, buyer, refund: isRefund ? { order_number: null, reason: null } : undefined }
}

interface CachedItem {
  product_id?: string | null
  combo_id?: string | null
  product_name?: string | null
  quantity?: number
  unit_price?: number
  subtotal?: number
}

async function itemsOf(branchId: string, saleId: string): Promise<ReceiptItem[]> {
  const kept = await offlineStorage.get<CachedSaleItems>(STORES.SALE_ITEMS_HISTORY, saleId)
  const lines = (kept?.items ?? []) as CachedItem[]
  // What was chosen for a combo stands on its line.
  const sold = lines.filter(({ combo_id, product_id }) => !combo_id || !product_id)
  const catalogue = sold.length > 0 ? await readStoredCatalogue(branchId) : []
  const products = new Map(catalogue.map(({ product }) => [product.id, product]))
  return sold.map(({ product_id, product_name, quantity, unit_price, subtotal }, at) => {
    const product = products.get(product_id ?? '')
    return {
      name: product_name ?? product?.name ?? `Item ${at + 1}`,
      quantity: Number(quantity ?? 0),
      unitPrice: Number(unit_price ?? 0),
      subtotal: Number(subtotal ?? 0),
      barcode: product?.barcode ?? undefined,
    }
  })
}
