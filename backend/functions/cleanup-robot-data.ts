/*
 * Removes the robot's companies with all that belongs to them, and reports what was found, what
 * went and what stood in the way. Lists and counts are taken first, since afterwards there would
 * be nothing left to count. The removal is really carried out in a dry run as well, behind a
 * savepoint to which it is then rolled back. Both remove and the main function rely on that
 * savepoint, so it has to be set before remove is called.
 */
import { z } from 'zod'
import { isDatabaseError, type Sql } from '../db/database'
import { Refusal, serverFunction } from './runtime/define'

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

/** Deletes whatever runs of the robot have left that broke off. A dry run does the same and undoes it. */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({ dryRun: z.boolean() }),
  async run({ sql, input: { dryRun } }): Promise<Cleaned> {
    const { rows: states } = await sql.query<{ isTrading: boolean }>(
      'select internal.robot_is_trading() as "isTrading"',
    )
    // Companies of a run that is still going on would otherwise be deleted under it.
    if (states[0]!.isTrading) {
      throw new Refusal('The robot is trading at the moment. Please try again in three minutes.')
    }
    const companies = await found(sql, 'select id, name from internal.robot_companies() order by created_at')
    const ids = companies.map(({ id }) => id)
    const products = await found(sql, 'select id, name from products where customer_id = any ($1)', ids)
    const suppliers = await found(sql, 'select id, name from fin_suppliers where tenant_id = any ($1)', ids)
    const before = await rowsOf(sql, ids)

    await sql.query('savepoint cleaning')
    const blockedByHistory = await remove(sql, ids)
    const isBlocked = Object.keys(blockedByHistory).length > 0
    // Only a real run refuses when rows of others hold on to the robot's; a dry run returns them
    // in blockedByHistory.
    if (isBlocked && !dryRun) {
      const held = Object.entries(blockedByHistory).map(([table, count]) => `${table} (${count})`)
      throw new Refusal(`Nothing was deleted: it is referenced by ${held.join(', ')}`)
    }
    // A blocked dry run needs no rollback here, as remove has already done it. The note below is
    // written after the rollback, so it outlasts a dry run.
    if (dryRun && !isBlocked) await sql.query('rollback to savepoint cleaning')
    await sql.query(`select internal.note_admin($1, 'customers', null, null, null, $2)`, [
      dryRun ? 'admin_cleanup_robot_dry_run' : 'admin_cleanup_robot_data',
      JSON.stringify({ companies: companies.length, products: products.length, suppliers: suppliers.length }),
    ])
    return { companies, products, suppliers, blockedByHistory, deleted: dryRun ? {} : before }
  },
})

const found = async (sql: Sql, text: string, ids?: string[]): Promise<Found[]> =>
  (await sql.query<Found>(text, ids && [ids])).rows

/**
 * Adds up the rows by table over all companies: 3 rows of a table in one and 4 in another give 7.
 * Without companies the result is empty, not customers: 0.
 */
async function rowsOf(sql: Sql, companies: string[]): Promise<Record<string, number>> {
  const { rows } = await sql.query<{ name: string; count: number }>(
    `select key as name, sum(value::integer)::integer as count
     from unnest($1::uuid[]) as company(id) cross join lateral jsonb_each_text(internal.rows_left_of_company(company.id))
     group by key order by key`,
    [companies],
  )
  const counted = Object.fromEntries(rows.map(({ name, count }) => [name, count]))
  return companies.length ? { customers: companies.length, ...counted } : {}
}

const STILL_REFERENCED = '23503'

/** Gives what stands in the way; then nothing was deleted. */
async function remove(sql: Sql, companies: string[]): Promise<Record<string, number>> {
  try {
    await sql.query('select internal.remove_robot_company(id) from unnest($1::uuid[]) as company(id)', [
      companies,
    ])
    return {}
  } catch (error) {
    if (!isDatabaseError(error) || error.code !== STILL_REFERENCED) throw error
    // After an error Postgres refuses every statement in the transaction until it is rolled back,
    // so this has to come before the query for the holding rows.
    await sql.query('rollback to savepoint cleaning')
    const { rows } = await sql.query<{ name: string; count: number }>(
      'select name, count from internal.rows_holding_companies($1)',
      [companies],
    )
    // If no holding rows can be named, the error goes on. An empty result of remove therefore
    // means that the removal went through.
    if (!rows.length) throw error
    return Object.fromEntries(rows.map(({ name, count }) => [name, count]))
  }
}
