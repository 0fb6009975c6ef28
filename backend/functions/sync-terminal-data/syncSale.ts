import { z } from 'zod'
import type { Refused, SaleItem, SyncedSale } from '../../../src/terminal/proxy/actions'
import type { Sql } from '../../db/database'
import { Refusal } from '../runtime/define'
import type { Place } from '../runtime/terminals'
import { terminalAction } from './action'

const rows = z.array(z.looseObject({ id: z.uuid() }))

/** Only what the database can't tell by itself: it knows the columns, and refuses what doesn't fit them. */
export const saleItem = z.looseObject({
  client_sale_id: z.string().min(1),
  sale: z.looseObject({ branch_id: z.uuid(), client_sale_id: z.string().min(1) }),
  sale_items: rows,
  order_items: rows,
  pos_payments: rows,
}) as unknown as z.ZodType<SaleItem>

export type SaleResult = SyncedSale | (Refused & { client_sale_id: string })

/** Writes each sale whole or not at all, and answers for each in their order. */
export async function recordSales(sql: Sql, place: Place, items: SaleItem[]): Promise<SaleResult[]> {
  if (place.isKiosk && !items.every(isOwnOrder)) {
    throw new Refusal('A self-service kiosk sells new orders only.', { code: 'NOT_FOR_KIOSKS' })
  }
  const { rows: results } = await sql.query<{ result: SaleResult }>(
    'select result from internal.record_sales($1, $2, $3) as result',
    [place.branchId, place.terminalId, JSON.stringify(items)],
  )
  return results.map(({ result }) => result)
}

/** No table's order, no quote, nothing taken back or given up: those are for staff to settle. */
const isOwnOrder = ({ open_sale_id, quote_ids, discarded, sale, sale_items }: SaleItem): boolean =>
  !open_sale_id &&
  !discarded &&
  !quote_ids?.length &&
  Number(sale.total_amount ?? 0) >= 0 &&
  sale_items.every(({ subtotal }) => Number(subtotal ?? 0) >= 0)

export const syncSale = terminalAction<'sync_sale'>({
  openToKiosks: true,
  fields: z.object({ terminalId: z.string().nullish(), item: saleItem }),
  async run({ sql, fields, place }) {
    const [result] = await recordSales(sql, place, [fields.item])
    if (!result!.ok) throw new Refusal(result!.error, { code: result!.code })
    const { rows: sales } = await sql.query<{ sale: never }>(
      'select to_jsonb(sales) as sale from sales where id = $1',
      [result!.saleId],
    )
    return { ...result!, sale: sales[0]!.sale }
  },
})
