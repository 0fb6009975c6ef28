/*
 * Finds the companies that the robot has left behind, with their products and suppliers, and
 * removes them unless a trading run is under way or rows of others still refer to them. The ids of
 * the companies are read once and drive every later step. A dry run goes the same way up to the
 * removal, and reports what it would meet.
 */
import { z } from 'zod'
import type { Sql } from '../../db/database'
import { Refusal, serverFunction } from '../runtime/define'

interface Found {
  id: string
  name: string
}

interface Cleaned {
  /** The robot's companies: whatever it has ever written belongs to one. */
  companies: Found[]
  products: Found[]
  suppliers: Found[]
  /** Rows of others that hold something of the robot's, by their table. */
  blockedByHistory: Record<string, number>
  /** Rows that are gone, by their table. */
  deleted: Record<string, number>
}

/** Deletes whatever runs of the robot have left that broke off, unless rows of others hold some of it. */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({ dryRun: z.boolean() }),
  async run({ sql, input: { dryRun } }): Promise<Cleaned> {
    const { rows: states } = await sql.query<{ isTrading: boolean }>(
      'select internal.robot_is_trading() as "isTrading"',
    )
    if (states[0]!.isTrading) {
      throw new Refusal('The robot is trading at the moment. Please try again in three minutes.')
    }
    // With no companies left `ids` is empty, `any` matches nothing, and the run goes through with
    // empty lists.
    const companies = await found(sql, 'select id, name from internal.robot_companies() order by created_at')
    const ids = companies.map(({ id }) => id)
    const products = await found(sql, 'select id, name from products where customer_id = any ($1)', ids)
    const suppliers = await found(sql, 'select id, name from fin_suppliers where tenant_id = any ($1)', ids)
    const blockedByHistory = await counted(sql, 'internal.rows_holding_companies($1)', ids)
    const held = Object.entries(blockedByHistory).map(([table, count]) => `${table} (${count})`)
    // A dry run isn't refused here: it hands the same counts back in `blockedByHistory`.
    if (held.length && !dryRun) {
      throw new Refusal(`Nothing was deleted: it is referenced by ${held.join(', ')}`)
    }
    const deleted = dryRun ? {} : await remove(sql, ids)
    // Dry runs are noted too, under a name of their own. A refusal above leaves before this note.
    await sql.query(`select internal.note_admin($1, 'customers', null, null, null, $2)`, [
      dryRun ? 'admin_cleanup_robot_dry_run' : 'admin_cleanup_robot_data',
      JSON.stringify({ companies: companies.length, products: products.length, suppliers: suppliers.length }),
    ])
    return { companies, products, suppliers, blockedByHistory, deleted }
  },
})

/**
 * Without `ids` no parameters are sent, since that query has no `$1`. An empty list still counts
 * as given.
 */
const found = async (sql: Sql, text: string, ids?: string[]): Promise<Found[]> =>
  (await sql.query<Found>(text, ids && [ids])).rows

/**
 * `source` becomes part of the SQL text, so it has to be written in the code; the ids travel as
 * `$1`.
 */
async function counted(sql: Sql, source: string, companies: string[]): Promise<Record<string, number>> {
  const { rows } = await sql.query<{ name: string; count: number }>(
    `select name, sum(count)::integer as count from ${source} group by name order by name`,
    [companies],
  )
  return Object.fromEntries(rows.map(({ name, count }) => [name, count]))
}

/**
 * The rows of the companies themselves are added by hand: for two companies "customers" gets 2,
 * for none it gets no row.
 */
const ROWS_OF_COMPANIES = `(
  select key as name, value::integer as count
  from unnest($1::uuid[]) as id cross join lateral jsonb_each_text(internal.rows_left_of_company(id))
  union all select 'customers', cardinality($1) where cardinality($1) > 0
) as of_company`

async function remove(sql: Sql, companies: string[]): Promise<Record<string, number>> {
  // Counted before the removal, because afterwards there is nothing left to count.
  const deleted = await counted(sql, ROWS_OF_COMPANIES, companies)
  await sql.query('select internal.remove_robot_company(id) from unnest($1::uuid[]) as id', [companies])
  return deleted
}
