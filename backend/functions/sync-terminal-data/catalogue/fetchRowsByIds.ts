import { z } from 'zod'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'

/** A till shows names and pictures of people, not their codes and addresses. */
const TABLES: Record<string, string> = {
  // What one store sells by itself, another that doesn't leaves out of combos too. What none lists is sold by combos alone.
  products: `select *,
      not is_active or exists (select from branch_products l where l.product_id = products.id) as needs_listing
    from products where id = any ($1) and customer_id = $2`,
  profiles: `select id, customer_id, branch_id, full_name, email, avatar_url from profiles
    where id = any ($1) and internal.known_person(id, $2) is not null`,
}

export default terminalAction({
  fields: z.object({ table: z.string(), ids: z.array(z.uuid()) }),
  async run({ sql, fields, place }) {
    const { table, ids } = fields
    if (!Object.hasOwn(TABLES, table)) {
      throw new Refusal(`Terminals may not read ${table} by id`, { code: 'INVALID' })
    }
    return { rows: await jsonRows<Record<string, unknown>>(sql, TABLES[table]!, [ids, place.tenantId]) }
  },
})
