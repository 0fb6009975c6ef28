import { backendClient } from '@/core/backendClient'
import type { Insert, TableName } from '@/core/writes'
import { openOrderCompletion, SALE_COMPLETION } from '@/pos/sale/saleRows'
import type { QueuedSale } from './queueRecords'
import { findStoredSale, isStoredWhole, missingRows } from './storedSale'
import { dataOf, isDuplicateSyncError, requestLimit, UnsendableError } from './uploadErrors'

/*
 * The road of a terminal on which somebody with the rights to sell is signed in to the back office: table by table.
 * It may break off after every request. Each attempt first looks at what stands and adds the rest.
 */

/** Writes whatever the backend lacks of the sale, completes it, and returns the backend's id of it. */
export async function writeSaleDirectly(record: QueuedSale): Promise<string> {
  const stored = await findStoredSale(record.client_sale_id)
  if (stored && isStoredWhole(record, stored)) return stored.id
  if (!stored && record.open_sale_id && (await isOrderOpen(record.open_sale_id))) {
    return completeOpenOrder(record.open_sale_id, record)
  }
  const saleId = stored?.id ?? (await insertOfflineSaleHeader(record))
  await writeRows(missingRows(saleId, record, stored))
  await settleGoods(saleId, record)
  await awardQueuedSaleLoyalty(saleId, record)
  const reply = await backendClient
    .from('sales')
    .update({ ...SALE_COMPLETION, ...syncedNow() })
    .eq('id', saleId)
    // It may have been completed by the attempt before, and voided by a manager since.
    .eq('order_status', 'pending')
    .abortSignal(requestLimit())
  dataOf(reply)
  return saleId
}

const syncedNow = () => ({ offline_sync_status: 'synced', offline_synced_at: new Date().toISOString() })

/** Numbers the sale as the backend does, inserts its header and returns the id. */
export async function insertOfflineSaleHeader(record: QueuedSale): Promise<string> {
  const header = await renumbered(record.sale).catch((error) => {
    console.warn('Offline sale renumbering failed, keeping timestamp order number:', error)
    return record.sale
  })
  const reply = await backendClient
    .from('sales')
    .insert(header)
    .select('id')
    .abortSignal(requestLimit())
    .maybeSingle()
  if (reply.error && isDuplicateSyncError(reply.error)) {
    // An earlier request, given up on as lost, has landed since the sale was looked up.
    const landed = await findStoredSale(record.client_sale_id)
    if (landed) return landed.id
  }
  const inserted = dataOf(reply)
  if (!inserted) throw new Error('Sale sync failed')
  return inserted.id
}

/** Two tills without a line give the same numbers, so the backend's replaces the till's, which is on the receipt. */
async function renumbered(sale: QueuedSale['sale']): Promise<QueuedSale['sale']> {
  const branch = dataOf(
    await backendClient
      .from('branches')
      .select('code')
      .eq('id', sale.branch_id)
      .abortSignal(requestLimit())
      .maybeSingle(),
  )
  if (!branch?.code) return sale
  const number = await nextOrderNumber(branch.code, sale)
  if (!number || number === sale.order_number) return sale
  const reference = sale.order_number ? `Offline ref: ${sale.order_number}` : null
  return {
    ...sale,
    order_number: number,
    notes: [sale.notes, reference].filter(Boolean).join(' | ') || null,
  }
}

async function nextOrderNumber(code: string, sale: QueuedSale['sale']): Promise<string | null> {
  if (!sale.is_historical_capture || !sale.effective_trading_date) {
    const reply = backendClient.rpc('generate_order_number', { branch_code: code })
    return dataOf(await reply.abortSignal(requestLimit()))
  }
  const number = dataOf(
    await backendClient
      .rpc('generate_order_number_for_date', { branch_code: code, ymd: sale.effective_trading_date })
      .abortSignal(requestLimit()),
  )
  return !number || number.startsWith('HSD-') ? number : `HSD-${number}`
}

type Rows = Partial<{ [Table in TableName]: Insert<Table>[] }>

/** Modifiers belong to lines and come after them; the other tables only need the header. */
async function writeRows({ sale_items, sale_modifiers, ...others }: ReturnType<typeof missingRows>) {
  await inOneGo([
    insertRows({ sale_items }).then(() => insertRows({ sale_modifiers })),
    ...Object.entries(others).map(([table, rows]) => insertRows({ [table]: rows })),
  ])
}

async function insertRows(tables: Rows): Promise<void> {
  for (const [table, rows] of Object.entries(tables)) {
    if (rows.length === 0) continue
    const reply = await backendClient
      .from(table as 'sale_items')
      // A request that timed out may still land in between.
      .upsert(rows as Insert<'sale_items'>[], { onConflict: 'id', ignoreDuplicates: true })
      .abortSignal(requestLimit())
    dataOf(reply)
  }
}

/** Waits for all, also when one fails: nothing of an attempt may be under way when the next one begins. */
async function inOneGo(requests: Promise<unknown>[]): Promise<void> {
  const failed = (await Promise.allSettled(requests)).find((result) => result.status === 'rejected')
  if (failed) throw failed.reason
}

/** Serialised units leave with the sale, and a quote that was sold must not be sold again. */
async function settleGoods(saleId: string, { sale, stock_unit_ids, quote_ids }: QueuedSale): Promise<void> {
  if (stock_unit_ids.length > 0) {
    const reply = await backendClient
      .from('stock_units')
      .update({
        status: 'sold',
        sold_at: sale.created_at ?? new Date().toISOString(),
        client_id: sale.patron_id ?? null,
        sale_id: saleId,
      })
      .in('id', stock_unit_ids)
      .neq('status', 'sold')
      .abortSignal(requestLimit())
    dataOf(reply)
  }
  if (quote_ids.length > 0) {
    const reply = await backendClient
      .from('quotes')
      .update({ status: 'converted', converted_sale_id: saleId })
      .in('id', quote_ids)
      .is('converted_sale_id', null)
      .abortSignal(requestLimit())
    dataOf(reply)
  }
}

/** The backend gives one sale its points once, however often it is asked. */
export async function awardQueuedSaleLoyalty(
  saleId: string,
  { sale, loyalty }: Pick<QueuedSale, 'sale' | 'loyalty'>,
): Promise<void> {
  const points = Number(loyalty?.points_to_award)
  if (!loyalty?.patron_id || !Number.isFinite(points) || points <= 0) return
  const reply = await backendClient
    .rpc('add_loyalty_points', {
      p_patron_id: loyalty.patron_id,
      p_points: points,
      p_transaction_type: 'earn',
      p_description: loyalty.description || `Offline sale ${sale.order_number ?? ''}`.trim(),
      p_sale_id: saleId,
      p_created_by: sale.user_id ?? undefined,
    })
    .abortSignal(requestLimit())
  dataOf(reply)
}

async function findOrder(id: string) {
  const reply = await backendClient
    .from('sales')
    .select('payment_status')
    .eq('id', id)
    .abortSignal(requestLimit())
    .maybeSingle()
  return dataOf(reply)
}

/** False for an order that was deleted: its goods were sold all the same, as a sale of their own. */
async function isOrderOpen(orderId: string): Promise<boolean> {
  const order = await findOrder(orderId)
  if (order && order.payment_status !== 'pending') throw new UnsendableError(SETTLED_ELSEWHERE)
  return order !== null
}

const SETTLED_ELSEWHERE = 'This order was paid or voided elsewhere — check which payment is the right one.'

/** The lines that were paid replace those that the order was saved with. */
async function completeOpenOrder(orderId: string, record: QueuedSale): Promise<string> {
  await writeRows(missingRows(orderId, record, null))
  const paidLines = record.sale_items.map(({ id }) => id)
  const replaced = await backendClient
    .from('sale_items')
    .delete()
    .eq('sale_id', orderId)
    .not('id', 'in', `(${paidLines.join(',')})`)
    .abortSignal(requestLimit())
  dataOf(replaced)
  await settleGoods(orderId, record)
  await awardQueuedSaleLoyalty(orderId, record)
  const completed = await backendClient
    .from('sales')
    .update({ ...openOrderCompletion(record.sale), ...syncedNow() })
    .eq('id', orderId)
    .eq('payment_status', 'pending')
    .select('id')
    .abortSignal(requestLimit())
    .maybeSingle()
  if (!dataOf(completed)) throw new UnsendableError(SETTLED_ELSEWHERE)
  return orderId
}
