/*
 * Turns one request from a dialog into a branch row and has the database equip it. Rights and
 * ownership are checked first, then VAT and the code, and only then is anything written. The id
 * ties repeated requests together: the same id updates the row, and no id means a new branch each
 * time.
 */
import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'

/**
 * Trims before measuring, so spaces at the ends don't count. An empty text passes here and becomes
 * null when the row is built.
 */
const text = (longest: number) => z.string().trim().max(longest).nullish()
const email = z.union([z.literal(''), z.email('Invalid email').max(255)]).nullish()

/** Dialogs send a word for "nobody" and "none", and an empty text while nothing was chosen. */
const choice = (none: string) =>
  z
    .union([z.literal(''), z.literal(none), z.uuid()])
    .nullish()
    .transform((value) => (value && value !== none ? value : null))

const input = z.object({
  /** Made by the dialog: a second press after a lost answer finds the branch that is there. */
  id: z.uuid().optional(),
  customerId: z.uuid('Customer is required'),
  franchiseeId: choice('corporate'),
  regionId: choice('none'),
  name: z.string().trim().min(1, 'Branch name is required').max(100),
  code: z.string().trim().min(1, 'Branch code is required').max(20),
  contactEmail: email,
  contactPhone: text(50),
  address: text(500),
  registeredName: text(200),
  tradingAs: text(200),
  registrationNumber: text(50),
  /** Without it the company's own holds. */
  isVatRegistered: z.boolean().nullish(),
  vatNumber: text(20),
  complaintContactName: text(100),
  complaintContactEmail: email,
  complaintContactPhone: text(20),
  ownershipType: z.enum(['corporate', 'franchise', 'independent']).nullish(),
  stockManagement: z.enum(['branch_managed', 'client_managed', 'hybrid']).nullish(),
})

/** Opens a branch with all that its first sale needs, but for goods. */
export default serverFunction({
  access: 'signed-in',
  input,
  async run({ sql, caller, input }) {
    const { id = crypto.randomUUID(), customerId, franchiseeId, regionId, code } = input
    // Finds no row both for an unknown company and for one the caller may not manage. The lock
    // makes openings in one company wait for each other, so two requests can't both find the same
    // code free, yet rows that merely refer to the company can still be added.
    const { rows: companies } = await sql.query<{ knowsFranchisee: boolean; knowsRegion: boolean }>(
      `select
         $3::uuid is null or exists (select from franchisees where id = $3 and customer_id = $1) as "knowsFranchisee",
         $4::uuid is null or exists (select from regions where id = $4 and customer_id = $1) as "knowsRegion"
       from customers
       where id = $1 and ($2 or id = any (access.tenants('admin', '{manage_branches}')))
       for no key update`,
      [customerId, caller.role === 'service_role', franchiseeId, regionId],
    )
    const [company] = companies
    if (!company) throw new Refusal('You have no right to add branches to this company.')
    if (!company.knowsFranchisee) throw new Refusal('This franchisee belongs to another company.')
    if (!company.knowsRegion) throw new Refusal('This region belongs to another company.')
    if (input.isVatRegistered && !input.vatNumber) {
      throw new Refusal('VAT number required when VAT registered')
    }
    // Leaves out the branch's own id, or a second press would clash with the first.
    const { rows: taken } = await sql.query(
      'select from branches where customer_id = $1 and code = $2 and id <> $3',
      [customerId, code, id],
    )
    if (taken.length > 0) throw new Refusal(`Another branch has the code ${code} already.`, { field: 'code' })

    // The keys go into the SQL as column names, so they must stay fixed words from here and never
    // come from input. `??` keeps a false for VAT, which `||` would turn into null.
    const row = {
      franchisee_id: franchiseeId,
      region_id: regionId,
      name: input.name,
      code,
      contact_email: input.contactEmail || null,
      contact_phone: input.contactPhone || null,
      address: input.address || null,
      registered_name: input.registeredName || null,
      trading_as: input.tradingAs || null,
      registration_number: input.registrationNumber || null,
      is_vat_registered: input.isVatRegistered ?? null,
      vat_number: input.vatNumber || null,
      complaint_contact_name: input.complaintContactName || null,
      complaint_contact_email: input.complaintContactEmail || null,
      complaint_contact_phone: input.complaintContactPhone || null,
      ownership_type: input.ownershipType ?? null,
      stock_management_type: input.stockManagement ?? 'branch_managed',
    }
    // Keys and values come in the same order. Id and company take $1 and $2, so the first column,
    // `franchisee_id`, gets $3.
    const columns = Object.keys(row)
    // What was corrected between two presses counts.
    const { rows: branches } = await sql.query<{ id: string }>(
      `insert into branches (id, customer_id, ${columns.join(', ')})
       values ($1, $2, ${columns.map((_, place) => `$${place + 3}`).join(', ')})
       on conflict (id) do update set ${columns.map((column) => `${column} = excluded.${column}`).join(', ')}
       where branches.customer_id = excluded.customer_id
       returning id`,
      [id, customerId, ...Object.values(row)],
    )
    // An id used by another company meets the `where` of the update, which then changes and
    // returns nothing.
    if (!branches[0]) throw new Refusal('This branch belongs to another company.')
    // Runs after corrections too, so it has to cope with a branch that is already equipped.
    await sql.query('select internal.equip_branch($1)', [id])
    return { success: true, message: 'Branch created successfully', branch: { id } }
  },
})
