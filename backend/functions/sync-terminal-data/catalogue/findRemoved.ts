import { z } from 'zod'
import type { Sql } from '../../../db/database'
import { terminalAction } from '../action'

const ids = z.array(z.uuid())

/** Which of these sales and pay-outs the branch no longer has. Who pulls what has changed isn't told of them. */
export default terminalAction({
  fields: z.object({ saleIds: ids, payoutIds: ids }),
  async run({ sql, fields, place }) {
    return {
      saleIds: await missing(sql, 'sales', fields.saleIds, place.branchId),
      payoutIds: await missing(sql, 'drawer_payouts', fields.payoutIds, place.branchId),
    }
  },
})

async function missing(
  sql: Sql,
  table: 'sales' | 'drawer_payouts',
  ids: string[],
  branchId: string,
): Promise<string[]> {
  const { rows } = await sql.query<{ id: string }>(
    `select id from unnest($1::uuid[]) as known(id)
     where not exists (select from ${table} where ${table}.id = known.id and branch_id = $2)`,
    [ids, branchId],
  )
  return rows.map(({ id }) => id)
}
