import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import {
  type CachedPaymentLeg,
  type CachedSale,
  type CachedSaleItems,
  type SalesHistory,
  toCachedSaleRow,
} from './cachedSales'

type PulledSales = Pick<SalesHistory, 'sales' | 'saleItems' | 'paymentLegs'>

/** Keeps sales that the backend sent. Returns how many payments came with them. */
export async function storePulledSales({ sales, saleItems, paymentLegs }: PulledSales): Promise<number> {
  const linesOfSales = groupBySale(saleItems)
  await offlineStorage.bulkSet(
    STORES.SALE_ITEMS_HISTORY,
    [...linesOfSales].map(([sale_id, items]): CachedSaleItems => ({ sale_id, items: items.map(slimLine) })),
  )
  // Of any other sale the header says how it was paid.
  const split = new Set(sales.filter(({ payment_method }) => isSplit(payment_method)).map(({ id }) => id))
  await storeLegs(paymentLegs.filter(({ sale_id }) => split.has(sale_id)))
  // Last, so that a sale which counts has its payments.
  await storeSales(sales, new Set(linesOfSales.keys()))
  return paymentLegs.length
}

export const isSplit = (method: string | null | undefined) => method?.toLowerCase() === 'split'

/** A till keeps hundreds of thousands of lines: what is empty, or told by their sale, is left out. */
function slimLine({ sale_id, created_at, is_historical, ...line }: SalesHistory['saleItems'][number]) {
  return Object.fromEntries(Object.entries(line).filter(([, value]) => value !== null))
}

export function groupBySale<Row extends { sale_id: string }>(rows: readonly Row[]): Map<string, Row[]> {
  const groups = new Map<string, Row[]>()
  for (const row of rows) {
    const group = groups.get(row.sale_id)
    if (group) group.push(row)
    else groups.set(row.sale_id, [row])
  }
  return groups
}

export const storeLegs = (legs: readonly CachedPaymentLeg[]): Promise<void> =>
  offlineStorage.bulkSet(
    STORES.PAYMENT_LEGS,
    legs.map(({ id, sale_id, payment_method, amount, tip_amount }) => ({
      id,
      sale_id,
      payment_method,
      amount: Number(amount ?? 0),
      tip_amount: Number(tip_amount ?? 0),
    })),
  )

/**
 * A sale made offline is kept under the id that this device gave it, until the backend's row arrives with its own.
 * Both changes are one, so that no cash-up meets the sale twice or not at all.
 */
async function storeSales(rows: SalesHistory['sales'], withLines: ReadonlySet<string>): Promise<void> {
  const sales = new Map(rows.map((row) => [row.id as IDBValidKey, toCachedSaleRow(row)]))
  const ownCopies = new Map(
    rows.flatMap(({ id, client_sale_id }) =>
      client_sale_id && client_sale_id !== id ? [[client_sale_id as IDBValidKey, id]] : [],
    ),
  )
  const replaced: IDBValidKey[] = []
  const underWay = new Set<IDBValidKey>()
  // The copies come first: what becomes of them decides over the rows.
  const keys = [...ownCopies.keys(), ...sales.keys()]
  await offlineStorage.update<CachedSale>(STORES.SALES_HISTORY, keys, (current, key) => {
    const saleId = ownCopies.get(key)
    if (!saleId) return underWay.has(key) ? undefined : sales.get(key)
    if (!current) return undefined
    if (withLines.has(saleId)) {
      replaced.push(key)
      return null
    }
    // Its lines and payments are still being written, and the copy has them. The row comes again when it is whole.
    underWay.add(saleId)
    return undefined
  })
  for (const clientSaleId of replaced) {
    await offlineStorage.delete(STORES.SALE_ITEMS_HISTORY, clientSaleId)
    await offlineStorage.deleteByIndex(STORES.PAYMENT_LEGS, 'sale_id', clientSaleId)
  }
}
