/*
 * Gathers what was sold in a cash-up window as lines of one shape. The window's sales come in two
 * groups: copies, whose lines are looked up in the item store by sale id, and queued sales, which
 * carry their lines with them. Both pass through the same normalising step, which takes the first
 * field name that holds a value and asks the stored catalogue only for names that a line lacks.
 */
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { backendNow } from '@/device/backendClock'
import type { CachedSaleItems } from '@/device/history/cachedSales'
import { roundCents } from '@/shared/money'
import type { TradingDate } from '@/shared/tradingDay'
import { readStoredCatalogue } from '../catalogue/storedCatalogue'
import { readEachSaleOfWindow } from './cashUpWindow'

/** A line as a screen or a slip shows it. Whatever else the stored line has comes along. */
export interface SoldItem extends Record<string, unknown> {
  product_id: string | null
  product_name: string
  quantity: number
  unit_price: number
  subtotal: number
  /**
   * Equals `subtotal`; a stored `total_price` counts only where the line has no `subtotal`.
   */
  total_price: number
}

/** The lines of the window's sales, those that wait in the queue included. Sales without known lines are left out. */
export async function getSalesItemsForCashUpWindow(
  branchId: string,
  windowStartIso: string,
  windowEndIso: string = backendNow().toISOString(),
  tradingDate?: TradingDate | null,
  terminalId?: string | null,
): Promise<{ sale_id: string; items: SoldItem[] }[]> {
  const window = [branchId, windowStartIso, windowEndIso, tradingDate, terminalId] as const
  const { copies, waiting } = await readEachSaleOfWindow(...window)
  const stored = await Promise.all(
    copies.map(({ id }) => offlineStorage.get<CachedSaleItems>(STORES.SALE_ITEMS_HISTORY, id)),
  )
  // A queued sale goes by its client id here, a copy by the id it is stored under.
  const sales: CachedSaleItems[] = [
    ...stored.filter((record) => record !== undefined),
    ...waiting.map(({ client_sale_id, sale_items }) => ({ sale_id: client_sale_id, items: sale_items })),
  ]
  const names = await productNames(branchId)
  return sales
    .filter(({ items }) => items.length > 0)
    .map(({ sale_id, items }) => ({
      sale_id,
      items: items.map((item) => normaliseCachedSaleItem(item, names)),
    }))
}

async function productNames(branchId: string): Promise<Map<unknown, string>> {
  // An unreadable catalogue costs only names, not the whole list.
  const catalogue = await readStoredCatalogue(branchId).catch(() => [])
  return new Map(catalogue.map(({ product_id, product }) => [product_id, product.name]))
}

/** Lines come from the backend, the cart and older releases, and each names its fields in its own way. */
export function normaliseCachedSaleItem(
  item: Record<string, unknown>,
  names: ReadonlyMap<unknown, string> = new Map(),
): SoldItem {
  const product = (item.products ?? item.product ?? null) as { id?: string; name?: string } | null
  const product_id = (item.product_id || item.productId || product?.id || null) as string | null
  const quantity = firstNumber(item.quantity, item.qty)
  const unit_price = firstNumber(item.unit_price, item.price)
  // Amounts on the line win over arithmetic: 3 at 19.99 gives 59.97 only when all three are
  // missing.
  const subtotal = firstNumber(item.subtotal, item.total_price, item.total, roundCents(quantity * unit_price))
  const name = item.product_name || item.name || product?.name || names.get(product_id)
  // The spread comes first, so that the normalised fields replace raw ones of the same name.
  return {
    ...item,
    product_id,
    product_name: String(name || 'Unknown item'),
    quantity,
    unit_price,
    subtotal,
    total_price: subtotal,
  }
}

function firstNumber(...values: unknown[]): number {
  // Zero counts as a value and ends the search. So does unreadable text, which then gives 0 rather
  // than the next candidate.
  const number = Number(values.find((value) => value !== undefined && value !== null) ?? 0)
  return Number.isFinite(number) ? number : 0
}
