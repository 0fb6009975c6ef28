import { z } from 'zod'
import { terminalAction } from '../action'

const MOST = 1000

/**
 * Which of these sales the database has lost, as it does when a backup takes its place: the till that sent them still has
 * them. What somebody has deleted on purpose isn't among them, nor what was sold for practice.
 */
export default terminalAction({
  fields: z.object({ clientSaleIds: z.array(z.string().min(1)).max(MOST) }),
  async run({ sql, fields, place }) {
    const { rows } = await sql.query<{ id: string }>(
      `select id from unnest($1::text[]) as known(id)
       where not exists (select from sales where client_sale_id = known.id)
         and not exists (select from branches where branches.id = $2 and (is_sandbox or is_demo))
         and not exists (
           select from audit_logs
           where branch_id = $2 and action_type = 'paid_sale_deleted' and old_data ->> 'client_sale_id' = known.id)`,
      [fields.clientSaleIds, place.branchId],
    )
    return { clientSaleIds: rows.map(({ id }) => id) }
  },
})
