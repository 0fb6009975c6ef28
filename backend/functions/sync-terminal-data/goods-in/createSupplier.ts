/*
 * Adds a supplier while a delivery is being received, once `receiverOf` has found that the person
 * may receive goods. The insert picks the accounting book itself, and the reply is the row as
 * stored. Sending the same id again changes nothing and gives the existing row, so a call without
 * an answer can be repeated.
 */
import { z } from 'zod'
import type { SupplierDetail, SupplierRow } from '../../../../src/suppliers/suppliers'
import { USUAL_TERMS } from '../../../../src/suppliers/usual'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { BOOKS_OF_BRANCH } from '../cash/books'
import { jsonRows } from '../rows'
import { receiverOf } from './goodsIn'

/**
 * Blank text becomes null: "  " is trimmed to "" and then replaced, so an empty form field is not
 * stored as an empty string.
 */
const text = z
  .string()
  .trim()
  .nullish()
  .transform((value) => value || null)

/** All that the office's form has: what is missing here would be dropped without a word. */
const details = {
  name: z.string().trim().min(1, 'Supplier name is required'),
  first_name: text,
  last_name: text,
  contact_person: text,
  contact_info: text,
  email: z
    .union([z.email('Enter an e-mail address'), z.literal('')])
    .nullish()
    .transform((email) => email || null),
  phone: text,
  website: text,
  address: text,
  address_line2: text,
  city: text,
  state: text,
  country: text,
  postal_code: text,
  vat_number: text,
  account_number: text,
  payment_terms: text,
  notes: text,
} satisfies Record<SupplierDetail, z.ZodType>

/** For a delivery of somebody who has never delivered before. */
export default terminalAction({
  openToStaff: true,
  fields: z.object({
    staffId: z.uuid().nullish(),
    supplier: z.object({ id: z.uuid(), ...details }),
  }),
  async run(call) {
    const { sql, place, fields } = call
    await receiverOf(call, fields.staffId)
    const { id, payment_terms, ...rest } = fields.supplier
    // The names go into the SQL text, which works because parsing keeps only the keys listed in
    // `details`. The values stay parameters: `$1` to `$4` are taken, so the first column gets
    // `$5`, the next `$6`. A parameter added before them must shift that 5.
    const columns = Object.keys(rest) as (keyof typeof rest)[]
    // True sorts before false in descending order, so a book of this branch comes first, and
    // otherwise the tenant's oldest active one. A tenant without an active book gets no row
    // inserted.
    await sql.query(
      // The branch's tills pay no suppliers from the book of another one.
      `insert into fin_suppliers (id, tenant_id, book_id, payment_terms, ${columns.join()})
       select $2, $3, kept.id, $4, ${columns.map((_, at) => `$${at + 5}`).join()}
       from accounting_books as kept where customer_id = $3 and is_active
       order by id in (${BOOKS_OF_BRANCH}) desc, created_at, id limit 1
       on conflict (id) do nothing`,
      [
        place.branchId,
        id,
        place.tenantId,
        payment_terms ?? USUAL_TERMS,
        ...columns.map((column) => rest[column]),
      ],
    )
    // Read back separately because a conflict inserts nothing, yet a repeated call needs the
    // supplier too. The tenant condition keeps another tenant's row with that id out of the reply.
    const [supplier] = await jsonRows<SupplierRow>(
      sql,
      'select * from fin_suppliers where id = $1 and tenant_id = $2',
      [id, place.tenantId],
    )
    if (!supplier) throw new Refusal('No accounting book found')
    return { supplier }
  },
})
