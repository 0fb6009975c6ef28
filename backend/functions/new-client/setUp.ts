/*
 * Turns the operator's answers into a company's first branch, accounting book, colours, receipt
 * template and administrator. The branch comes first, because its id leads to the book. Theme and
 * receipt are updated where they exist and inserted where they don't, so the answers can be sent
 * again. A note for the partner comes last, and only for a new company.
 */
import { z } from 'zod'
import { noteForPartner } from '../../partner/events'
import { hire } from '../people/hire'
import type { FunctionCall } from '../runtime/define'

/**
 * Trims before it measures: a store name of blanks is already empty when min(1) looks at it, and
 * is refused.
 */
const text = (longest: number) => z.string().trim().max(longest)

/** What the operator asks a client who has signed, beside who the company is. */
export const setUpInput = z.object({
  /** As themes store it: "217 91% 60%". */
  primaryColour: z.string().regex(/^\d{1,3} \d{1,3}% \d{1,3}%$/, 'This is no colour'),
  receiptHeader: text(500),
  store: z.object({
    name: text(100).min(1, 'Store name is required'),
    code: text(20).min(1, 'Store code is required'),
    address: text(500),
    stockManagement: z.enum(['client_managed', 'branch_managed']),
  }),
  /** Without an address nobody is invited. */
  admin: z.object({
    id: z.uuid(),
    email: z.union([z.literal(''), z.email('Invalid email').max(254).toLowerCase()]),
    fullName: text(100),
  }),
  /** Of the accounting book; null for who keeps his books elsewhere. */
  currency: z
    .string()
    .regex(/^[A-Z]{3}$/, 'Write the currency as three capital letters, such as ZAR')
    .nullable(),
})

interface Company {
  id: string
  name: string
  contactEmail: string
  tradingAs: string | null
  /**
   * Decides only whether the partner is told; the other steps run either way.
   */
  isNew: boolean
}

type Call = Pick<FunctionCall<unknown>, 'sql' | 'caller' | 'accounts' | 'keep'>

/** Asked again after a lost answer, it changes what is there to what the answers are by then. */
export async function setUp(
  call: Call,
  company: Company,
  { primaryColour, receiptHeader, store, admin, currency }: z.output<typeof setUpInput>,
): Promise<void> {
  const { sql } = call
  // Without a currency the branch is opened with no book, and the steps that equip it and name its
  // book are skipped.
  const hasBook = currency !== null
  const { rows } = await sql.query<{ id: string }>(
    'select internal.open_first_branch($1, $2, $3, $4) as id',
    [company.id, store.name, hasBook, store.code],
  )
  const branchId = rows[0]!.id
  // Sets all four answers on the branch, so that changed ones reach it on a repeated run. An empty
  // address is stored as null.
  await sql.query(
    'update branches set name = $2, code = $3, address = $4, stock_management_type = $5 where id = $1',
    [branchId, store.name, store.code, store.address || null, store.stockManagement],
  )
  if (hasBook) {
    await sql.query('select internal.equip_branch($1)', [branchId])
    await sql.query(
      `update accounting_books as book set name = $2, currency = $3
       from branches where branches.id = $1 and book.id = branches.book_id`,
      [branchId, `${company.name} Ledger`, currency],
    )
  }
  // Update and insert are one statement: the insert adds a row only if the update found no theme
  // to change.
  await sql.query(
    `with known as (update tenant_themes set primary_hsl = $2 where tenant_id = $1 returning id)
     insert into tenant_themes (tenant_id, primary_hsl) select $1, $2 where not exists (select from known)`,
    [company.id, primaryColour],
  )
  // An empty header clears the one in an existing template, but creates no template where there is
  // none.
  await sql.query(
    `with known as (
       update receipt_templates set header_text = nullif($3, ''), business_name = $2 where customer_id = $1 returning id)
     insert into receipt_templates (customer_id, template_name, is_default, business_name, header_text, show_barcode)
     select $1, 'Default Template', true, $2, $3, true where $3 <> '' and not exists (select from known)`,
    [company.id, company.name, receiptHeader],
  )
  await appoint(call, company.id, admin)
  if (!company.isNew) return
  await noteForPartner(sql, 'lead_sync_paid_signup', {
    tenantId: company.id,
    payload: {
      company_name: company.name,
      name: admin.fullName || company.name,
      email: company.contactEmail,
      business_type: company.tradingAs || 'New Client',
    },
  })
}

/**
 * Selects for removal an unconfirmed account with this id whose address or name differs from the
 * answers, and then invites the person given. An empty address differs from any stored one, so the
 * old account is still selected but nobody is invited. The "having" clause yields no row when
 * nobody matches, so remove_people isn't called with a null list.
 */
async function appoint(
  call: Call,
  tenantId: string,
  { id, email, fullName }: z.output<typeof setUpInput>['admin'],
): Promise<void> {
  const { sql } = call
  // The comparison below and hire use this same value. With no name given, the address stands in
  // for it.
  const name = fullName || email
  // Whoever was invited by a mistyped address must not get in by that mail.
  await sql.query(
    `select internal.remove_people(array_agg(profiles.id))
     from profiles join auth.users as account using (id)
     where profiles.id = $1 and customer_id = $2 and account.email_confirmed_at is null
       and (profiles.email, full_name) is distinct from ($3, $4)
     having count(*) > 0`,
    [id, tenantId, email, name],
  )
  if (!email) return
  await hire(call, {
    id,
    fullName: name,
    email,
    phone: null,
    role: 'customer_admin',
    tenantId,
    branchId: null,
    pin: null,
    isInvited: true,
  })
}
