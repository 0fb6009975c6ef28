import { backendClient } from '@/core/backendClient'
import { type SaleSyncPayload, tableRows } from '@/pos/sale/saleRows'
import { dataOf, requestLimit } from './uploadErrors'

type Ids = { id: string }[]

/** What the backend holds of a sale, row by row. */
export interface StoredSale {
  id: string
  order_status: string
  sale_items: { id: string; sale_modifiers: Ids }[]
  order_items: Ids
  order_discounts: Ids
  pos_payments: Ids
  waiter_tips: Ids
}

export async function findStoredSale(clientSaleId: string): Promise<StoredSale | null> {
  const reply = await backendClient
    .from('sales')
    .select(
      `id, order_status, sale_items (id, sale_modifiers (id)), order_items (id), order_discounts (id),
       pos_payments (id), waiter_tips (id)`,
    )
    .eq('client_sale_id', clientSaleId)
    .abortSignal(requestLimit())
    .maybeSingle()
  return dataOf(reply)
}

type SaleRows = ReturnType<typeof tableRows>

/** The rows that the backend lacks, by table. */
export function missingRows(saleId: string, payload: SaleSyncPayload, stored: StoredSale | null): SaleRows {
  const rows = tableRows(saleId, payload)
  if (!stored) return rows
  if (stored.order_status !== 'pending') return missingOfCompleted(rows, stored)
  return {
    sale_items: lacking(rows.sale_items, stored.sale_items),
    sale_modifiers: isOfOlderRelease(rows.sale_items, stored.sale_items)
      ? []
      : lacking(
          rows.sale_modifiers,
          stored.sale_items.flatMap((item) => item.sale_modifiers),
        ),
    order_items: lacking(rows.order_items, stored.order_items),
    order_discounts: lacking(rows.order_discounts, stored.order_discounts),
    pos_payments: lacking(rows.pos_payments, stored.pos_payments),
    waiter_tips: lacking(rows.waiter_tips, stored.waiter_tips),
  }
}

function lacking<Row extends { id?: string }>(wanted: Row[], held: Ids): Row[] {
  if (isOfOlderRelease(wanted, held)) return []
  const ids = new Set(held.map(({ id }) => id))
  return wanted.filter((row) => !ids.has(row.id!))
}

/** Older releases gave the rows no ids and wrote each table in one go: it holds all of them under others. */
const isOfOlderRelease = (wanted: { id?: string }[], held: Ids) =>
  held.length > 0 && !held.some(({ id }) => wanted.some((row) => row.id === id))

/**
 * Completion comes last, so a completed sale is whole, and what somebody took off it since must not come back.
 * Older releases completed first: a sale without any line or payment is one of theirs that broke off.
 */
function missingOfCompleted(rows: SaleRows, stored: StoredSale): SaleRows {
  const hasLines = stored.sale_items.length > 0
  return {
    sale_items: hasLines ? [] : rows.sale_items,
    sale_modifiers: hasLines ? [] : rows.sale_modifiers,
    order_items: [],
    order_discounts: [],
    pos_payments: stored.pos_payments.length > 0 ? [] : rows.pos_payments,
    waiter_tips: [],
  }
}

/** Whether the backend holds the sale with every row of it, so that the device may forget it. */
export function isStoredWhole(payload: SaleSyncPayload, stored: StoredSale | null): boolean {
  if (!stored || stored.order_status === 'pending') return false
  return Object.values(missingRows(stored.id, payload, stored)).every((rows) => rows.length === 0)
}
