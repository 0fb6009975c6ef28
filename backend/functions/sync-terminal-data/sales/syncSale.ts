import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import type { DiscardedSale } from '../../../../src/device/queue/queueRecords'
import type { OfflineSaleRecord } from '../../../../src/sale/offlineSale'
import type { SaleSyncPayload } from '../../../../src/sale/saleRows'
import type { Sql } from '../../../db/database'
import { Refusal } from '../../runtime/define'
import type { Place } from '../../runtime/terminals'
import { terminalAction } from '../action'
import type { Refused } from '../refused'

/** A sale as the till makes it, or as it waits in the queue. The queue's own fields are not looked at. */
export type SaleItem = SaleSyncPayload &
  Partial<Pick<OfflineSaleRecord, 'loyalty'>> & { discarded?: DiscardedSale | null }

const rows = z.array(z.looseObject({ id: z.uuid() }))

/** Only what the database can't tell by itself: it knows the columns, and refuses what doesn't fit them. */
export const saleItem = z.looseObject({
  client_sale_id: z.string().min(1),
  sale: z.looseObject({ branch_id: z.uuid(), client_sale_id: z.string().min(1) }),
  sale_items: rows,
  order_items: rows,
  pos_payments: rows,
}) as unknown as z.ZodType<SaleItem, SaleItem>

interface SyncedSale {
  ok: true
  saleId: string
  client_sale_id: string
  order_number: string | null
  invoice_number: string | null
  /** The backend held the whole sale already; nothing was written. */
  duplicate: boolean
  /** The sale stands, but its lines, total and payments don't agree, or a serial unit or a held order was sold twice. */
  warning: string | null
  /** How much the kitchen had still to be told of the lines that an open order had: another till may have sent them. */
  unsent?: Record<string, number>
  /** What came in since the till had read the order that it was paid for, and is still to be paid. */
  leftOpen: { tableNumber: string | null; orderNumber: string | null; goods: string } | null
  /** What the sale has added to a stamp card, or all that the member has spent now. Null for points. */
  loyalty?: { stamps: number; collected: number; required: number | null } | { spent: number } | null
}

type SaleResult = SyncedSale | (Refused & { client_sale_id: string })

/** Writes each sale whole or not at all, and answers for each in their order. */
export async function recordSales(sql: Sql, place: Place, items: SaleItem[]): Promise<SaleResult[]> {
  if (place.isKiosk) await refuseStrange(sql, place, items)
  const { rows: results } = await sql.query<{ result: SaleResult }>(
    'select result from internal.record_sales($1, $2, $3) as result',
    [place.branchId, place.terminalId, JSON.stringify(items)],
  )
  return results.map(({ result }) => result)
}

/** No card machine stands at a kiosk, so nobody could say that the money has come. */
async function refuseStrange(sql: Sql, { branchId }: Place, items: SaleItem[]): Promise<void> {
  const { rows } = await sql.query('select from branches where id = $1 and (is_demo or is_sandbox)', [
    branchId,
  ])
  if (rows.length > 0 && items.every(isOwnOrder)) return
  throw new Refusal('Orders of a self-service kiosk are paid at the counter.', { code: 'NOT_FOR_KIOSKS' })
}

/**
 * No table's order, no quote, nothing taken back, given up or given away, and nothing on anybody's account: those are for
 * staff to settle.
 */
const isOwnOrder = ({ sale, sale_items, pos_payments, ...more }: SaleItem): boolean =>
  !(
    more.open_sale_id ||
    more.open_order ||
    more.discarded ||
    more.quote_ids?.length ||
    more.held_order_ids?.length ||
    more.woo_order_ids?.length ||
    more.refund_ids?.length ||
    more.redemption_ids?.length ||
    more.stock_unit_ids?.length
  ) &&
  !(more.loyalty || more.discount || more.tip || sale.is_historical_capture || sale.effective_trading_date) &&
  [sale, ...pos_payments].every(({ payment_method }) => payment_method === 'card') &&
  !(Number(sale.discount_amount) || Number(sale.loyalty_discount_amount)) &&
  [
    sale.total_amount,
    ...sale_items.flatMap(({ quantity, subtotal }) => [quantity, subtotal]),
    ...pos_payments.map(({ amount }) => amount),
  ].every((amount) => Number(amount ?? 0) >= 0)

/** Writes a sale whole or not at all, and completes what an attempt on any road has begun. */
export default terminalAction({
  openToKiosks: true,
  fields: z.object({ terminalId: z.string().nullish(), item: saleItem }),
  async run({ sql, fields, place }) {
    const [result] = await recordSales(sql, place, [fields.item])
    if (!result!.ok) throw new Refusal(result!.error, { code: result!.code })
    const { rows: sales } = await sql.query<{ sale: Row<'sales'> }>(
      'select to_jsonb(sales) as sale from sales where id = $1',
      [result!.saleId],
    )
    return { ...result!, sale: sales[0]!.sale }
  },
})
