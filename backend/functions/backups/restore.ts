import type { Database, Sql } from '../../db/database'
import type { Entry } from './file'
import { type Catalogue, readCatalogue, type SavedTable } from './tables'

export interface RestoreReport {
  dryRun: boolean
  totalRestored: number
  tablesProcessed: number
  tablesWithErrors: number
  details: Record<string, { restored: number; attempted: number; errors: string[] }>
  /** Members who come back. Some may have asked to be forgotten. */
  membersBack: number
}

/** Nobody reads more of them, and a whole list would be as large as the file. */
const ERRORS_TOLD = 20

/**
 * A function has half a minute, and in the embedded database everybody waits for it. What takes longer is written by a timed job.
 */
const MOST_AT_ONCE = 50_000

export async function isTooMuch(sql: Sql, restoreId: string): Promise<boolean> {
  const { rows } = await sql.query<{ count: number }>(
    `select count(*)::int from (select from internal.restore_rows where restore_id = $1 limit ${MOST_AT_ONCE + 1}) waiting`,
    [restoreId],
  )
  return rows[0]!.count > MOST_AT_ONCE
}

interface Restore {
  id: string
  /** Whose rows wait; null for the platform's own. */
  company_id: string | null
  report: RestoreReport
}

/** All that waits, or nothing. A dry run does the same and takes it back. */
export async function writeCompany(
  sql: Sql,
  { id, company_id, report: before }: Restore,
): Promise<RestoreReport> {
  await sql.query('savepoint written')
  await writeBack(sql, id, company_id)
  const report = await reportOf(sql, id, before)
  if (before.dryRun) await sql.query('rollback to savepoint written')
  await sql.query('release savepoint written')
  await sql.query('delete from internal.restore_rows where restore_id = $1', [id])
  await sql.query(
    `update internal.restores set report = $2::jsonb, is_read = false, awaits_job = false, written_since = null
     where id = $1`,
    [id, JSON.stringify(report)],
  )
  return report
}

/** Writes the large ones. Whoever asked for one asks again until it is done. */
export async function writeLargeRestores(db: Database): Promise<void> {
  for (;;) {
    const { rows } = await db.query<Restore>(
      `update internal.restores set written_since = now() where id = (
         select id from internal.restores
         where awaits_job and (written_since is null or written_since < now() - interval '3 hours')
         limit 1 for update skip locked)
       returning id, company_id, coalesce(report, jsonb_build_object('dryRun', is_dry_run, 'details', '{}'::jsonb, 'membersBack', 0))
         as report`,
    )
    const [restore] = rows
    if (!restore) return
    try {
      await db.transaction(async (sql) => {
        await sql.query('set local statement_timeout = 0')
        await writeCompany(sql, restore)
      })
    } catch (error) {
      await db.query('update internal.restores set awaits_job = false, failure = $2 where id = $1', [
        restore.id,
        (error as Error).message,
      ])
      throw error
    }
  }
}

/** Says whether there may be more. */
export async function settleDocuments(sql: Sql, restoreId: string): Promise<boolean> {
  const { rows: waiting } = await sql.query(
    'select from internal.restored_documents where restore_id = $1 and error is null limit 1',
    [restoreId],
  )
  if (waiting.length === 0) return false
  await sql.query('select internal.settle_restored_documents()')
  const { rows: left } = await sql.query(
    'select from internal.restored_documents where restore_id = $1 and error is null limit 1',
    [restoreId],
  )
  return left.length > 0
}

/** With the documents whose goods or money could not be settled. */
export async function withUnsettled(
  sql: Sql,
  restoreId: string,
  report: RestoreReport,
): Promise<RestoreReport> {
  const { rows } = await sql.query<{ error: string }>(
    'select distinct error from internal.restored_documents where restore_id = $1 and error is not null',
    [restoreId],
  )
  if (rows.length === 0) return report
  const errors = rows.map(({ error }) => `Came back, but its goods or money could not be settled: ${error}`)
  const stock = report.details.stock_movements ?? { restored: 0, attempted: 0, errors: [] }
  return summed({
    ...report,
    details: {
      ...report.details,
      stock_movements: { ...stock, errors: [...stock.errors, ...errors].slice(0, ERRORS_TOLD) },
    },
  })
}

const summed = (report: RestoreReport): RestoreReport => {
  const tables = Object.values(report.details)
  return {
    ...report,
    totalRestored: tables.reduce((sum, { restored }) => sum + restored, 0),
    tablesProcessed: tables.length,
    tablesWithErrors: tables.filter(({ errors }) => errors.length > 0).length,
  }
}

/**
 * Keeps what differs from today; the rest of the file has nothing to say. What somebody else has set for him, such as a
 * franchisee's highest prices, the caller doesn't set back. The server may do all.
 */
export async function stage(sql: Sql, restoreId: string, entries: Entry[], isServer: boolean): Promise<void> {
  const catalogue = await readCatalogue(sql)
  const saved = new Map(catalogue.saved.map((table) => [table.name, table]))
  const keys = await keysOf(sql)
  for (const { table: name, rows } of entries) {
    const table = saved.get(name)
    // An earlier release had it, or kept it in its files.
    if (!table) continue
    const links = linksOf(keys, table).map(
      ({ column }) => `kept.${column} is null and saved.row ->> '${column}' is not null`,
    )
    const differs =
      table.rule.kind === 'setup'
        ? 'to_jsonb(kept) || (saved.row - $5::text[]) <> to_jsonb(kept)'
        : ['$5::text[] is null', ...links].join(' or ')
    await sql.query(
      `insert into internal.restore_rows (restore_id, table_name, row, is_missing)
       select $1, $2, saved.row, kept is null
       from (
         select row - array(select jsonb_object_keys($3::jsonb -> 0) except select unnest($4::text[])) as row
         from jsonb_array_elements($3::jsonb) as row
       ) saved
       left join ${table.home} kept on ${sameKey(table)}
       where case when kept is null then ${isServer ? 'true' : mayAdd(table)} else (${differs}) and ${isServer ? 'true' : mayChange(table)} end`,
      [restoreId, name, rows, table.columns, table.rule.kept],
    )
  }
}

const mayAdd = ({ rule, change }: SavedTable) =>
  rule.kind === 'setup' && change?.isOperators ? change.rule : 'true'

const mayChange = ({ name, rule, change }: SavedTable) =>
  rule.kind === 'setup' && change
    ? `exists (select from (select kept.*) as ${name} where ${change.rule})`
    : 'true'

/** Columns that forget a deleted row. In records nothing else is written to what is still there. */
const linksOf = (keys: Key[], table: SavedTable) =>
  table.rule.kind === 'records' ? keys.filter(({ child, forgets }) => forgets && child === table.home) : []

const sameKey = ({ key }: SavedTable) =>
  key.map(({ name, type }) => `kept.${name} = (saved.row ->> '${name}')::${type}`).join(' and ')

/** Writes what waits for one company, and says what came back and what couldn't. All in the transaction under way. */
async function writeBack(sql: Sql, restoreId: string, companyId: string | null): Promise<void> {
  const catalogue = await readCatalogue(sql)
  const keys = await keysOf(sql)
  await sql.query('select internal.refuse_restored($1)', [restoreId])
  // Without a row that can't come back, what hangs on it can't either: each round begins anew without those found so far.
  for (;;) {
    await sql.query('savepoint round')
    await sql.query('set local session_replication_role = replica')
    const refused = await writeTables(sql, catalogue, restoreId)
    refused.push(...(await findOrphans(sql, catalogue, keys, restoreId)))
    if (refused.length === 0) {
      await linkAgain(sql, catalogue, keys, restoreId)
      break
    }
    await sql.query('rollback to savepoint round')
    // What came while the company was being read isn't missing: it was never in the backup.
    await sql.query(
      `delete from internal.restore_rows r using internal.restores
       where restore_id = $1 and id = $1 and position = any ($2) and (row ->> 'created_at')::timestamptz >= begun_at`,
      [restoreId, refused.filter(({ isOrphan }) => isOrphan).map(({ place }) => place)],
    )
    await sql.query(
      `update internal.restore_rows r set error = found.error
       from json_to_recordset($2::json) as found (place bigint, error text)
       where r.restore_id = $1 and r.position = found.place`,
      [restoreId, JSON.stringify(refused)],
    )
  }
  await sql.query('release savepoint round')
  await sql.query('select internal.settle_restored($1, $2)', [restoreId, companyId])
}

interface Refused {
  place: number
  error: string
  isOrphan?: boolean
}

async function waiting(sql: Sql, catalogue: Catalogue, restoreId: string) {
  const { rows } = await sql.query<{ name: string; columns: string[] }>(
    `select table_name as name, array(select jsonb_object_keys(
         (select row from internal.restore_rows s where s.restore_id = $1 and s.table_name = r.table_name limit 1))) as columns
     from internal.restore_rows r where restore_id = $1 and error is null group by table_name order by table_name`,
    [restoreId],
  )
  return rows.flatMap(({ name, columns }) => {
    const table = catalogue.saved.find((saved) => saved.name === name)
    return table ? [{ table, columns }] : []
  })
}

async function writeTables(sql: Sql, catalogue: Catalogue, restoreId: string): Promise<Refused[]> {
  const refused: Refused[] = []
  for (const { table, columns } of await waiting(sql, catalogue, restoreId)) {
    const key = table.key.map(({ name }) => name)
    const overwritten = columns.filter((name) => !key.includes(name) && !table.rule.kept.includes(name))
    const { rows } = await sql.query<Refused>('select * from internal.put_back($1, $2, $3, $4, $5, $6)', [
      restoreId,
      table.name,
      table.home,
      columns,
      table.rule.kind === 'setup' ? overwritten : [],
      key,
    ])
    refused.push(...rows)
  }
  return refused
}

/** What was deleted and is back is named again by those who had forgotten it. All others stay as they are. */
async function linkAgain(sql: Sql, catalogue: Catalogue, keys: Key[], restoreId: string): Promise<void> {
  const linked: number[] = []
  for (const { table, columns } of await waiting(sql, catalogue, restoreId)) {
    for (const { column, parent } of linksOf(keys, table).filter((key) => columns.includes(key.column))) {
      const { rows } = await sql.query<{ place: number }>(
        `update ${table.home} kept set ${column} = (saved.row ->> '${column}')::uuid from internal.restore_rows saved
         where saved.restore_id = $1 and saved.table_name = $2 and not saved.is_missing and ${sameKey(table)}
           and kept.${column} is null and saved.row ->> '${column}' in (
             select row ->> 'id' from internal.restore_rows
             where restore_id = $1 and table_name = $3 and is_missing and error is null)
         returning saved.position as place`,
        [restoreId, table.name, parent.replace(/^\w+\./, '')],
      )
      linked.push(...rows.map(({ place }) => place))
    }
  }
  await sql.query(
    `delete from internal.restore_rows
     where restore_id = $1 and not is_missing and table_name = any ($2) and position <> all ($3)`,
    [
      restoreId,
      catalogue.saved.filter(({ rule }) => rule.kind === 'records').map(({ name }) => name),
      linked,
    ],
  )
}

interface Key {
  child: string
  column: string
  parent: string
  parent_column: string
  /** Whoever names a deleted row only forgets it. */
  forgets: boolean
}

async function keysOf(sql: Sql): Promise<Key[]> {
  const { rows } = await sql.query<Key>(
    `select cn.nspname || '.' || c.relname as child, a.attname as column, pn.nspname || '.' || p.relname as parent,
       k.attname as parent_column, confdeltype = 'n' as forgets
     from pg_constraint f
     join pg_class c on c.oid = conrelid join pg_namespace cn on cn.oid = c.relnamespace
     join pg_class p on p.oid = confrelid join pg_namespace pn on pn.oid = p.relnamespace
     join pg_attribute a on a.attrelid = conrelid and a.attnum = conkey[1]
     join pg_attribute k on k.attrelid = confrelid and k.attnum = confkey[1]
     where contype = 'f'`,
  )
  return rows
}

/** Rows that name something that is neither here nor in the file. */
async function findOrphans(
  sql: Sql,
  catalogue: Catalogue,
  keys: Key[],
  restoreId: string,
): Promise<Refused[]> {
  const refused: Refused[] = []
  for (const { table, columns } of await waiting(sql, catalogue, restoreId)) {
    for (const key of keys.filter(({ child, column }) => child === table.home && columns.includes(column))) {
      const { rows } = await sql.query<{ place: number }>(
        `select saved.position as place from internal.restore_rows saved join ${table.home} kept on ${sameKey(table)}
         where saved.restore_id = $1 and saved.table_name = $2 and saved.error is null and kept.${key.column} is not null
           and not exists (select from ${key.parent} parent where parent.${key.parent_column} = kept.${key.column})`,
        [restoreId, table.name],
      )
      if (rows.length === 0) continue
      if (key.forgets) {
        await sql.query(
          `update ${table.home} kept set ${key.column} = null from internal.restore_rows saved
           where saved.restore_id = $1 and saved.position = any ($2) and ${sameKey(table)}`,
          [restoreId, rows.map(({ place }) => place)],
        )
      } else {
        const error = `Names a row of ${key.parent.replace(/^\w+\./, '')} that is neither here nor in the backup`
        refused.push(...rows.map(({ place }) => ({ place, error, isOrphan: true })))
      }
    }
  }
  return refused
}

/** What the rows that wait now add to the report of the companies before. */
async function reportOf(sql: Sql, restoreId: string, before: RestoreReport): Promise<RestoreReport> {
  const { rows } = await sql.query<{ name: string; attempted: number; refused: number; errors: string[] }>(
    `select table_name as name, count(*)::int as attempted, count(error)::int as refused,
       coalesce((array_agg(distinct error) filter (where error is not null))[:${ERRORS_TOLD}], '{}') as errors
     from internal.restore_rows where restore_id = $1 group by table_name order by table_name`,
    [restoreId],
  )
  const details = { ...before.details }
  for (const { name, attempted, refused, errors } of rows) {
    const known = details[name] ?? { restored: 0, attempted: 0, errors: [] }
    details[name] = {
      restored: known.restored + attempted - refused,
      attempted: known.attempted + attempted,
      errors: [...new Set([...known.errors, ...errors])].slice(0, ERRORS_TOLD),
    }
  }
  const { rows: members } = await sql.query<{ count: number }>(
    `select count(*)::int from internal.restore_rows
     where restore_id = $1 and table_name = 'patrons' and is_missing and error is null`,
    [restoreId],
  )
  return summed({ ...before, details, membersBack: before.membersBack + members[0]!.count })
}
