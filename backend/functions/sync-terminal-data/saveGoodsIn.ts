/*
 * Stores a delivery as a header, its lines and an entry in the audit log, in this order. The
 * sender chooses the header's id, and the insert of the header decides the rest: a new id goes on
 * to lines and audit, a known one ends with the stored number. Supplier, purchase order and
 * products are looked up within the tenant, and an id not found there is stored as null instead of
 * failing the delivery.
 */
import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { terminalAction } from './action'
import { receiverOf } from './goodsIn'

const MOST_LINES = 2000

/**
 * A line without a product is still kept under its name. `vatRate` is a percentage from 0 to 100.
 */
const line = z.object({
  productId: z.uuid().nullish(),
  name: z.string(),
  quantity: z.number(),
  unitCost: z.number().min(0),
  note: z.string().nullish(),
  vatRate: z.number().min(0).max(100).default(15),
  taxCode: z.string().default('Standard'),
})

/**
 * A delivery as it was captured: a draft, which moves no stock. Voucher, lines and the note of how it was captured are written
 * together. Who sends the same again, because he heard no answer, gets the voucher that he has made.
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
    lines: z.array(line).min(1, 'Scan, photograph or type at least one line.').max(MOST_LINES),
    /** What the audit trail tells of the capture. */
    capture: z.record(z.string(), z.json()),
  }),
  async run(call) {
    const { sql, place, fields } = call
    const person = await receiverOf(call, fields.staffId)
    // The date becomes midnight at two hours ahead of UTC: 2024-03-05 is stored as 2024-03-04
    // 22:00 UTC. The step over `timestamp` keeps the session's own time zone out of it. Without a
    // date the column gets null.
    const { rows } = await sql.query<{ number: string }>(
      `insert into grv_headers (
         id, tenant_id, branch_id, supplier_id, grv_number, supplier_invoice_number, purchase_order_id, received_date, notes)
       select $1, $2, $3, (select id from fin_suppliers where id = $4 and tenant_id = $2), $5, $6,
         (select id from purchase_orders where id = $7 and tenant_id = $2), $8::date::timestamp at time zone interval '2 hours', $9
       on conflict (id) do nothing
       returning grv_number as number`,
      [
        fields.id,
        place.tenantId,
        place.branchId,
        fields.supplierId ?? null,
        fields.number,
        fields.reference || null,
        fields.purchaseOrderId ?? null,
        fields.receivedDate ?? null,
        fields.notes || null,
      ],
    )
    // No row came back, so the id is taken. The number returned is the stored one, even if the
    // repeat brought another, and the lines of the repeat are not looked at.
    if (!rows[0]) {
      const known = await sql.query<{ number: string }>(
        'select grv_number as number from grv_headers where id = $1 and branch_id = $2',
        [fields.id, place.branchId],
      )
      if (!known.rows[0]) throw new Refusal('This delivery belongs to another branch.')
      return { id: fields.id, number: known.rows[0].number }
    }
    // `place` is here the position in the array, counted from 1, so three lines get the sort
    // orders 0, 1 and 2. The quoted names must match the JSON keys letter by letter. The left join
    // keeps a line whose product isn't the tenant's, with a null product. The one captured
    // quantity counts as both ordered and received.
    await sql.query(
      `insert into grv_lines (
         grv_id, product_id, product_name, quantity_ordered, quantity_received, unit_cost, vat_rate, tax_code, notes, sort_order)
       select $1, product.id, given.name, given.quantity, given.quantity, given."unitCost", given."vatRate", given."taxCode",
         given.note, place - 1
       from jsonb_array_elements($2::jsonb) with ordinality as entry(fields, place)
       cross join lateral jsonb_to_record(entry.fields) as given(
         "productId" uuid, name text, quantity numeric, "unitCost" numeric, "vatRate" numeric, "taxCode" text, note text)
       left join products as product on product.id = given."productId" and customer_id = $3`,
      [fields.id, JSON.stringify(fields.lines), place.tenantId],
    )
    // The capture is spread first, so that the number and the count of lines set here win over
    // keys of the same name in it.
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
    return { id: fields.id, number: rows[0].number }
  },
})
