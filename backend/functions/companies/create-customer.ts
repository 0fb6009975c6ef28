import { z } from 'zod'
import { setUp, setUpInput } from '../new-client/setUp'
import { Refusal, serverFunction } from '../runtime/define'

const text = (longest: number) => z.string().trim().max(longest).nullish()
const email = z.email('Invalid email').max(255)

const input = z.object({
  /** Made by the dialog: a second press after a lost answer finds the company that is there. */
  id: z.uuid().optional(),
  name: z.string().trim().min(1, 'Customer name is required').max(100),
  contactEmail: email,
  contactPhone: text(100),
  address: text(500),
  registeredName: text(200),
  tradingAs: text(200),
  registrationNumber: text(50),
  isVatRegistered: z.boolean().default(false),
  vatNumber: text(20),
  complaintContactName: text(100),
  complaintContactEmail: z.union([z.literal(''), email]).nullish(),
  complaintContactPhone: text(20),
  /** Without it the company begins with a branch of a usual name, and nobody is invited. */
  setUp: setUpInput.optional(),
})

/** Makes a company that can sell as soon as it has a product. */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input,
  async run(call) {
    const { sql, input } = call
    const { id = crypto.randomUUID() } = input
    if (input.isVatRegistered && !input.vatNumber) {
      throw new Refusal('VAT number is required when VAT registered')
    }
    const row = {
      name: input.name,
      contact_email: input.contactEmail,
      contact_phone: input.contactPhone || null,
      address: input.address || null,
      registered_name: input.registeredName || null,
      trading_as: input.tradingAs || null,
      registration_number: input.registrationNumber || null,
      is_vat_registered: input.isVatRegistered,
      vat_number: input.vatNumber || null,
      complaint_contact_name: input.complaintContactName || null,
      complaint_contact_email: input.complaintContactEmail || null,
      complaint_contact_phone: input.complaintContactPhone || null,
    }
    const columns = Object.keys(row)
    // What was corrected between two presses counts.
    const { rows } = await sql.query<{ isNew: boolean }>(
      `insert into customers (id, business_type, ${columns.join(', ')})
       values ($1, 'restaurant', ${columns.map((_, place) => `$${place + 2}`).join(', ')})
       on conflict (id) do update set ${columns.map((column) => `${column} = excluded.${column}`).join(', ')}
       returning xmax = 0 as "isNew"`,
      [id, ...Object.values(row)],
    )
    if (input.setUp) {
      const { name, contactEmail } = input
      const company = { id, name, contactEmail, tradingAs: row.trading_as, isNew: rows[0]!.isNew }
      await setUp(call, company, input.setUp)
    } else {
      await sql.query('select internal.open_first_branch($1)', [id])
    }
    return { success: true, message: 'Customer created successfully', customer: { id } }
  },
})
