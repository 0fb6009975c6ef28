import type { Sql } from '../../db/database'

/** What one call has brought to an end, and how many sales are left. */
export interface DeletedPart {
  log: string[]
  salesLeft: number
}

const part = (salesLeft: number, ...log: string[]): DeletedPart => ({ salesLeft, log })

/**
 * Deletes the next part of a company that is being deleted, in about the time that a till may wait: first all its branches are
 * switched off, then they go one after the other, then what the company had for all of them. Null once only itself is left,
 * with its administrators.
 */
export async function deletePart(
  sql: Sql,
  companyId: string,
  atMost = '400 ms',
): Promise<DeletedPart | null> {
  return (
    (await switchOffBranch(sql, companyId)) ??
    (await clearBranch(sql, companyId, atMost)) ??
    (await clearCompany(sql, companyId, atMost)) ??
    null
  )
}

/** One a call: each takes thousands of products off its tills. */
async function switchOffBranch(sql: Sql, companyId: string): Promise<DeletedPart | undefined> {
  const { rows } = await sql.query<{ name: string }>(
    `update branches set is_active = false, deleting_since = now()
     where id = (select id from branches where customer_id = $1 and deleting_since is null order by id limit 1)
     returning name`,
    [companyId],
  )
  return rows[0] && part(0, `${rows[0].name} switched off`)
}

async function clearBranch(sql: Sql, companyId: string, atMost: string): Promise<DeletedPart | undefined> {
  const { rows } = await sql.query<{ id: string; name: string; more: boolean }>(
    `select id, name, internal.clear_branch(id, $2) as more
     from (select id, name from branches where customer_id = $1 order by id limit 1) branch`,
    [companyId, atMost],
  )
  const [branch] = rows
  if (!branch) return undefined
  if (branch.more) {
    const { rows: sales } = await sql.query<{ count: number }>(
      `select count(*)::integer as count from sales
       where branch_id in (select id from branches where customer_id = $1)`,
      [companyId],
    )
    return part(sales[0]!.count)
  }
  await sql.query('delete from branches where id = $1', [branch.id])
  return part(0, `${branch.name} deleted with its sales and terminals`)
}

async function clearCompany(sql: Sql, companyId: string, atMost: string): Promise<DeletedPart | undefined> {
  const { rows } = await sql.query<{ more: boolean }>('select internal.clear_company($1, $2) as more', [
    companyId,
    atMost,
  ])
  return rows[0]!.more ? part(0) : undefined
}
