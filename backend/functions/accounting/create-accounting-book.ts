import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'

const input = z.object({
  /** Made by the dialog: a second press after a lost answer finds the book that is there. */
  id: z.uuid().optional(),
  name: z.string().trim().min(1, 'Book name is required').max(100),
  customerId: z.uuid('Customer is required'),
  franchiseeId: z.uuid().nullish(),
  branchId: z.uuid().nullish(),
  scopeType: z.enum(['branch', 'franchisee', 'customer']),
})

/** Opens a book with its chart of accounts. From then on its stores sell into it. */
export default serverFunction({
  access: 'signed-in',
  input,
  async run({ sql, caller, input }) {
    const { id = crypto.randomUUID(), name, customerId, scopeType } = input
    const branchId = scopeType === 'branch' ? input.branchId : null
    const franchiseeId = scopeType === 'franchisee' ? input.franchiseeId : null
    const { rows: companies } = await sql.query<{ knowsStores: boolean }>(
      `select case $3
         when 'branch' then exists (select from branches where id = $4 and customer_id = $1)
         when 'franchisee' then exists (select from franchisees where id = $5 and customer_id = $1)
         else true
       end as "knowsStores"
       from customers
       where id = $1 and ($2 or id = any (access.tenants('office', '{manage_finance}')))
       for no key update`,
      [customerId, caller.role === 'service_role', scopeType, branchId, franchiseeId],
    )
    const [company] = companies
    if (!company) throw new Refusal('You have no right to create books for this company.')
    if (!company.knowsStores) throw new Refusal('Choose whom the book is for.')

    const { rows: books } = await sql.query<{ id: string }>(
      `insert into accounting_books (id, customer_id, name, scope_type, branch_id, franchisee_id)
       values ($1, $2, $3, $4, $5, $6)
       on conflict (id) do update set name = excluded.name
       where (accounting_books.customer_id, accounting_books.scope_type) = (excluded.customer_id, excluded.scope_type)
         and (accounting_books.branch_id, accounting_books.franchisee_id)
           is not distinct from (excluded.branch_id, excluded.franchisee_id)
       returning id`,
      [id, customerId, name, scopeType, branchId, franchiseeId],
    )
    if (!books[0]) throw new Refusal('This book was created already, for other stores.')
    await sql.query('select seed_default_coa($1)', [id])
    await sql.query('select internal.link_stores($1)', [id])
    return { ok: true, book: { id } }
  },
})
