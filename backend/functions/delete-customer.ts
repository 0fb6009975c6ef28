/*
 * Removes a company over many calls, each doing a limited piece and answering done: false until
 * the company's own row is gone. Progress lives in the database, in deleting_since and in the rows
 * still there, so the caller just repeats the same request. Each stage answers with a Deletion
 * when it had work and undefined when it had none, which lets run fall through to the next. The
 * last answer reports which records remain.
 */
import { z } from 'zod'
import type { Sql } from '../db/database'
import { Refusal, serverFunction } from './runtime/define'

interface Deletion {
  success: true
  /** Until then whoever asks goes on. */
  done: boolean
  /**
   * Counted only while a branch still has rows to clear. The other steps report 0, so only done
   * tells whether the work is over.
   */
  salesLeft: number
  /** What this call has brought to an end. */
  deletion_log: string[]
  errors: string[]
  /**
   * Measured at the end alone. Until then is_clean is false and the record is empty, which means
   * not counted yet.
   */
  verification: { is_clean: boolean; remaining_records: Record<string, number> }
}

const goOn = (salesLeft: number, ...deletion_log: string[]): Deletion => ({
  success: true,
  done: false,
  salesLeft,
  deletion_log,
  errors: [],
  verification: { is_clean: false, remaining_records: {} },
})

/**
 * Deletes a company part by part: while one call runs, nobody else is served. First all its branches are switched off, then
 * they go one after the other, then what the company had for all of them, and at last itself with its administrators.
 */
export default serverFunction({
  access: { roles: ['super_admin', 'global_admin'] },
  input: z.object({ customer_id: z.uuid() }),
  async run({ sql, input: { customer_id: id } }): Promise<Deletion> {
    // The row lock makes two calls for the same company take turns instead of working on the same
    // stage at once.
    const { rows } = await sql.query<{ name: string; isBegun: boolean }>(
      'select name, deleting_since is not null as "isBegun" from customers where id = $1 for update',
      [id],
    )
    const [company] = rows
    // The last answer may have been lost.
    if (!company) return verified(sql, id)
    // Runs before the company is marked, so a refused one stays as it was, and again on later
    // calls in case a register entry has come in between.
    await mustHaveNoRegister(sql, id)
    if (!company.isBegun) {
      await sql.query('update customers set is_active = false, deleting_since = now() where id = $1', [id])
    }
    // The order matters: no branch is cleared before all are switched off. If two branches each
    // clear in one go, calls one and two switch them off, calls three and four delete them, and
    // the fifth goes on to the company.
    return (
      (await switchOffBranch(sql, id)) ??
      (await clearBranch(sql, id)) ??
      (await clearCompany(sql, id)) ??
      (await deleteCompany(sql, id, company.name))
    )
  },
})

/** The law keeps it for ever. */
async function mustHaveNoRegister(sql: Sql, companyId: string): Promise<void> {
  // Selects no columns, since only the existence of a row counts; one from any of the three tables
  // is enough.
  const { rows } = await sql.query(
    `select from fc_register_entries where tenant_id = $1
     union all select from fc_cfr_returns where tenant_id = $1
     union all select from fc_certification_packs where tenant_id = $1
     limit 1`,
    [companyId],
  )
  if (rows.length > 0) {
    throw new Refusal(
      'This company has a firearms register, which has to be kept. Deactivate its branches instead.',
    )
  }
}

/** One a call: each takes thousands of products off its tills. */
async function switchOffBranch(sql: Sql, companyId: string): Promise<Deletion | undefined> {
  // Picks the lowest id not yet marked. When none is left, rows[0] is undefined and so is the
  // result, which sends run on to clearBranch.
  const { rows } = await sql.query<{ name: string }>(
    `update branches set is_active = false, deleting_since = now()
     where id = (select id from branches where customer_id = $1 and deleting_since is null order by id limit 1)
     returning name`,
    [companyId],
  )
  return rows[0] && goOn(0, `${rows[0].name} switched off`)
}

async function clearBranch(sql: Sql, companyId: string): Promise<Deletion | undefined> {
  // Takes the branch with the lowest id, so repeated calls stay with the same one until it is
  // deleted.
  const { rows } = await sql.query<{ id: string; name: string; more: boolean }>(
    `select id, name, internal.clear_branch(id) as more
     from (select id, name from branches where customer_id = $1 order by id limit 1) branch`,
    [companyId],
  )
  const [branch] = rows
  if (!branch) return undefined
  // The branch row stays while more is true. The count covers the sales of all the company's
  // remaining branches, not just this one.
  if (branch.more) {
    const { rows: sales } = await sql.query<{ count: number }>(
      `select count(*)::integer as count from sales
       where branch_id in (select id from branches where customer_id = $1)`,
      [companyId],
    )
    return goOn(sales[0]!.count)
  }
  await sql.query('delete from branches where id = $1', [branch.id])
  return goOn(0, `${branch.name} deleted with its sales and terminals`)
}

async function clearCompany(sql: Sql, companyId: string): Promise<Deletion | undefined> {
  const { rows } = await sql.query<{ more: boolean }>('select internal.clear_company($1) as more', [
    companyId,
  ])
  // The log stays empty here, because a partly cleared company has brought nothing to an end.
  return rows[0]!.more ? goOn(0) : undefined
}

async function deleteCompany(sql: Sql, companyId: string, name: string): Promise<Deletion> {
  await sql.query('select internal.delete_cleared_company($1)', [companyId])
  return verified(sql, companyId, `${name} deleted with its products, books and people`)
}

/**
 * Reached after the deletion, and also when a repeated call finds no company; then the log is
 * empty but the check is made afresh. Any key in the result, whatever its number, makes is_clean
 * false.
 */
async function verified(sql: Sql, companyId: string, ...deletion_log: string[]): Promise<Deletion> {
  const { rows } = await sql.query<{ left: Record<string, number> }>(
    'select internal.rows_left_of_company($1) as left',
    [companyId],
  )
  const remaining_records = rows[0]!.left
  return {
    success: true,
    done: true,
    salesLeft: 0,
    deletion_log,
    errors: [],
    verification: { is_clean: Object.keys(remaining_records).length === 0, remaining_records },
  }
}
