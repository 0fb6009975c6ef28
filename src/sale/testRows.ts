/*
 * Turns a built sale payload into rows grouped by table, each stamped with the id of its sale, so
 * that tests can work with them as table data. The line and web order references of kitchen rows
 * are dropped on the way, and a missing discount or tip becomes an empty list.
 */
import type { Insert } from '@/core/writes'
import type { SaleItemRow, SaleSyncPayload } from './saleRows'

/** For tests: the sale's rows as the tables take them, in an order in which each finds what it refers to. */
export function tableRows(saleId: string, rows: Omit<SaleSyncPayload, 'client_sale_id' | 'sale'>) {
  const ofSale = <Row extends object>(row: Row) => ({ ...row, sale_id: saleId })
  return {
    ...itemTableRows(saleId, rows.sale_items),
    order_items: rows.order_items.map(({ line: _, woo_order_id: __, ...row }) => ofSale(row)),
    order_discounts: rows.discount ? [ofSale(rows.discount)] : [],
    pos_payments: rows.pos_payments.map(ofSale),
    waiter_tips: rows.tip ? [ofSale(rows.tip)] : [],
  } satisfies {
    [Table in 'order_items' | 'order_discounts' | 'pos_payments' | 'waiter_tips']: Insert<Table>[]
  }
}

/**
 * Items carry their modifiers nested, so these are split off into rows that point back through the
 * item's own id instead of the sale's. A modifier without an adjustment takes its price, then 0,
 * and counts once unless it says otherwise.
 */
function itemTableRows(
  saleId: string,
  items: readonly SaleItemRow[],
): { sale_items: Insert<'sale_items'>[]; sale_modifiers: Insert<'sale_modifiers'>[] } {
  return {
    sale_items: items.map(({ modifiers, ...item }) => ({ ...item, sale_id: saleId })),
    sale_modifiers: items.flatMap((item) =>
      (item.modifiers ?? []).map((modifier) => ({
        id: modifier.id,
        sale_item_id: item.id,
        modifier_item_id: modifier.modifierItemId ?? null,
        name: modifier.name,
        price_adjustment: Number(modifier.priceAdjustment ?? modifier.price ?? 0),
        quantity: modifier.quantity ?? 1,
      })),
    ),
  }
}
