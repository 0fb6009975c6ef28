import { backendClient } from '@/core/backendClient'
import { itemTableRows, type SaleItemRow } from './saleRows'

/** Rows that an earlier attempt has written are left as they are, and none is written twice. */
const ONCE = { onConflict: 'id', ignoreDuplicates: true } as const

/** Writes the lines of a sale and their modifiers. A failure leaves what stands: the same call completes it. */
export async function writeSaleItems(saleId: string, items: readonly SaleItemRow[]): Promise<void> {
  const rows = itemTableRows(saleId, items)
  const lines = await backendClient.from('sale_items').upsert(rows.sale_items, ONCE)
  if (lines.error) throw lines.error
  if (rows.sale_modifiers.length === 0) return
  const modifiers = await backendClient.from('sale_modifiers').upsert(rows.sale_modifiers, ONCE)
  if (modifiers.error) throw modifiers.error
}
