/*
 * Stores a captured delivery as a voucher header with its lines, and makes or changes it through
 * the same request. The header's upsert decides everything: if it returns a row, the old lines are
 * replaced by those sent and an audit row may follow. If it returns none, nothing more is written
 * and knownVoucher either answers with the stored number or refuses.
 */
import { z } from 'zod'
import { Refusal } from '../../runtime/define'
import { type ActionCall, terminalAction } from '../action'
import { receiverOf } from './goodsIn'

const MOST_LINES = 2000

const amount = z.number().min(0).nullish()

/**
 * Quantities have no lower bound here, while costs and discounts must not be negative. A vatRate
 * or taxCode that is left out gets its default, but an explicit null is refused.
 */
const line = z.object({
  /** Made by the page, so that a line which is sent again stays the same one. */
  id: z.uuid().nullish(),
  productId: z.uuid().nullish(),
  name: z.string(),
  quantity: z.number(),
  unitCost: z.number().min(0),
  quantityOrdered: z.number().nullish(),
  freeQty: amount,
  discountPercent: z.number().min(0).max(100).nullish(),
  tradeDisc: amount,
  rebateDisc: amount,
  otherDisc: amount,
  /** How much the pack holds in which the goods were bought; 1 for single ones. */
  packQuantity: z.number().positive().nullish(),
  note: z.string().nullish(),
  vatRate: z.number().min(0).max(100).default(15),
  taxCode: z.string().default('Standard'),
})

/**
 * A delivery as it was captured: a draft, which moves no stock. Voucher and lines are written together. Who sends the same
 * again, because he heard no answer, gets the voucher that he has made; `seenAt` says which version of it a change is for.
 */
export default terminalAction({
  openToStaff: true,
  fields: z.object({
    id: z.uuid(),
    staffId: z.uuid().nullish(),
    number: z.string().min(1),
    supplierId: z.uuid().nullish(),
    reference: z.string().trim().nullish(),
    receivedDate: z.iso.date().nullish(),
    purchaseOrderId: z.uuid().nullish(),
    notes: z.string().nullish(),
    freightAmount: amount,
    lines: z.array(line).max(MOST_LINES),
    seenAt: z.string().nullish(),
    /** What the audit trail tells of the capture. */
    capture: z.record(z.string(), z.json()).nullish(),
  }),
  async run(call) {
    const { sql, place, fields } = call
    const person = await receiverOf(call, fields.staffId)
    // Without seenAt, updated_at is compared with null, so an existing voucher is left alone and
    // no row comes back. A supplier or order of another tenant is stored as null. The date becomes
    // midnight at UTC+2: 2026-03-05 is 2026-03-04 22:00 UTC. The number isn't among the updated
    // columns, so a change returns the one first stored.
    const { rows } = await sql.query<{ number: string }>(
      `insert into grv_headers as voucher (
         id, tenant_id, branch_id, grv_number, supplier_id, supplier_invoice_number, purchase_order_id, received_date, notes,
         freight_amount)
       select $1, $2, $3, $4, (select id from fin_suppliers where id = $5 and tenant_id = $2), $6,
         (select id from purchase_orders where id = $7 and tenant_id = $2), $8::date::timestamp at time zone interval '2 hours',
         $9, $10
       on conflict (id) do update set
         supplier_id = excluded.supplier_id, supplier_invoice_number = excluded.supplier_invoice_number,
         purchase_order_id = excluded.purchase_order_id, received_date = excluded.received_date, notes = excluded.notes,
         freight_amount = excluded.freight_amount
         where voucher.branch_id = excluded.branch_id and voucher.status = 'draft' and voucher.updated_at = $11
       returning grv_number as number`,
      [
        fields.id,
        place.tenantId,
        place.branchId,
        fields.number,
        fields.supplierId ?? null,
        fields.reference || null,
        fields.purchaseOrderId ?? null,
        fields.receivedDate ?? null,
        fields.notes || null,
        fields.freightAmount ?? 0,
        fields.seenAt ?? null,
      ],
    )
    // This has to stand before the delete, or a request that changed no header would still replace
    // the lines.
    if (!rows[0]) return knownVoucher(call)
    // Lines sent again keep their ids, so the old rows must go before the same ids are inserted.
    // An empty list leaves the voucher without lines.
    await sql.query('delete from grv_lines where grv_id = $1', [fields.id])
    // A product that isn't the tenant's gives a null product_id, but the line and its name stay.
    // Ordinality counts from 1, so the first line gets sort_order 0. Without quantityOrdered, the
    // received quantity counts as ordered: 12 received is stored as 12 ordered.
    await sql.query(
      `insert into grv_lines (
         id, grv_id, product_id, product_name, quantity_ordered, quantity_received, free_qty, unit_cost, discount_percent,
         trade_disc, rebate_disc, other_disc, vat_rate, tax_code, pack_quantity, notes, sort_order)
       select coalesce(given.id, gen_random_uuid()), $1, product.id, given.name, coalesce(given."quantityOrdered", given.quantity),
         given.quantity, coalesce(given."freeQty", 0), given."unitCost", coalesce(given."discountPercent", 0),
         coalesce(given."tradeDisc", 0), coalesce(given."rebateDisc", 0), coalesce(given."otherDisc", 0), given."vatRate",
         given."taxCode", given."packQuantity", given.note, place - 1
       from jsonb_array_elements($2::jsonb) with ordinality as entry(fields, place)
       cross join lateral jsonb_to_record(entry.fields) as given(
         id uuid, "productId" uuid, name text, quantity numeric, "quantityOrdered" numeric, "freeQty" numeric, "unitCost" numeric,
         "discountPercent" numeric, "tradeDisc" numeric, "rebateDisc" numeric, "otherDisc" numeric, "vatRate" numeric,
         "taxCode" text, "packQuantity" numeric, note text)
       left join products as product on product.id = given."productId" and customer_id = $3`,
      [fields.id, JSON.stringify(fields.lines), place.tenantId],
    )
    // The voucher's own number and line count are spread last, so they win over equal keys in
    // capture: a sent line_count of 9 with 3 lines is logged as 3. A repeat that went to
    // knownVoucher adds no second entry.
    if (fields.capture) {
      await sql.query(
        `insert into audit_logs (action_type, table_name, record_id, customer_id, branch_id, user_id, new_data)
         values ('easy_grv_draft_created', 'grv_headers', $1, $2, $3, $4, $5)`,
        [
          fields.id,
          place.tenantId,
          place.branchId,
          person,
          JSON.stringify({ ...fields.capture, grv_number: fields.number, line_count: fields.lines.length }),
        ],
      )
    }
    return { id: fields.id, number: rows[0].number }
  },
})

/** The voucher stands already, and this is no change of it as it is now. */
async function knownVoucher({
  sql,
  place,
  fields,
}: Pick<ActionCall<{ id: string; seenAt?: string | null }>, 'sql' | 'place' | 'fields'>) {
  const { rows } = await sql.query<{ number: string; status: string }>(
    'select grv_number as number, status from grv_headers where id = $1 and branch_id = $2',
    [fields.id, place.branchId],
  )
  const [known] = rows
  // The id is taken, or the upsert would have inserted it, so finding nothing in this branch means
  // that another one holds it.
  if (!known) throw new Refusal('This delivery belongs to another branch.')
  // With seenAt the caller meant a change, and it didn't land: either a draft has moved on since,
  // or the voucher is no draft any more.
  if (fields.seenAt) {
    throw new Refusal(
      known.status === 'draft'
        ? 'Somebody else has changed this voucher. Open it again to see what it says now.'
        : `This voucher is ${known.status} already, and can't be changed any more.`,
    )
  }
  // Without seenAt it counts as a repeat. The fields sent now are not compared with what is
  // stored.
  return { id: fields.id, number: known.number }
}
