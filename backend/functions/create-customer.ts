/*
 * Checks the dialog's fields, writes them as one row of customers and has the database open the
 * first branch. The id decides whether a row is inserted or an existing one is overwritten, so the
 * same request can be sent twice.
 */
import { z } from 'zod'
import { Refusal, serverFunction } from './runtime/define'

/**
 * Blanks at the ends go before the length is measured, and a field may be null or left out.
 */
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
})

/** Makes a company that can sell as soon as it has a product. */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input,
  async run({ sql, input }) {
    // Without an id from the caller each call makes another company.
    const { id = crypto.randomUUID() } = input
    // A number of nothing but blanks has been trimmed to an empty string and is refused too.
    if (input.isVatRegistered && !input.vatNumber) {
      throw new Refusal('VAT number is required when VAT registered')
    }
    // The keys go into the statement as column names, so they must stay fixed here and never come
    // from input. Fields left empty are stored as null.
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
    // Names and values come from the same object and so in the same order. $1 is the id, hence
    // place + 2: name is $2, contact_email $3, and the twelfth column $13.
    const columns = Object.keys(row)
    // What was corrected between two presses counts.
    await sql.query(
      `insert into customers (id, business_type, ${columns.join(', ')})
       values ($1, 'restaurant', ${columns.map((_, place) => `$${place + 2}`).join(', ')})
       on conflict (id) do update set ${columns.map((column) => `${column} = excluded.${column}`).join(', ')}`,
      [id, ...Object.values(row)],
    )
    // Runs after a repeated press as well, since the upsert doesn't tell whether the row is new.
    await sql.query('select internal.open_first_branch($1)', [id])
    return { success: true, message: 'Customer created successfully', customer: { id } }
  },
})
