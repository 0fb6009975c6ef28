import type { Sql } from '../db/database'
import { actAs, type Caller } from '../identity'

export interface Column {
  name: string
  /** The short name by which the client library converts values. */
  type: string
  sqlType: string
  isKey: boolean
  /** The roles that may select it. */
  readers: Caller['role'][]
}

export interface Table {
  id: number
  schema: string
  name: string
  hasRowRules: boolean
  /** Replica identity "full": an update also tells the values before it. */
  tellsOldRow: boolean
  isWatched: boolean
  columns: Column[]
}

export const readableColumns = (table: Table, { role }: Caller) =>
  table.columns.filter(({ readers }) => readers.includes(role))

/** The published tables that a subscription means. A schema that publishes none lets all of `public` be heard. */
export async function findTables(sql: Sql, schema: string, name: string | null): Promise<Table[]> {
  const { rows } = await sql.query<Table>(
    `select c.oid::int8 as id, n.nspname as schema, c.relname as name, c.relrowsecurity as "hasRowRules",
       c.relreplident = 'f' as "tellsOldRow",
       exists (select from pg_trigger where tgrelid = c.oid and tgname = '_realtime') as "isWatched",
       (select json_agg(json_build_object(
          'name', a.attname, 'type', t.typname, 'sqlType', format_type(t.oid, null),
          'isKey', coalesce(a.attnum = any(i.indkey), false),
          'readers', array(select role from unnest('{anon,authenticated,service_role}'::text[]) role
            where has_column_privilege(role, c.oid, a.attnum, 'select'))) order by a.attnum)
        from pg_attribute a join pg_type t on t.oid = a.atttypid
        where a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped) as columns
     from pg_class c
     join pg_namespace n on n.oid = c.relnamespace
     left join pg_index i on i.indrelid = c.oid and i.indisprimary
     where c.relkind = 'r' and $1::text in (n.nspname, '*') and coalesce($2::text, '*') in (c.relname, '*')
       and case when exists (select from pg_publication_tables where pubname = 'supabase_realtime')
         then exists (select from pg_publication_tables where pubname = 'supabase_realtime'
           and schemaname = n.nspname and tablename = c.relname)
         else n.nspname = 'public' end`,
    [schema, name],
  )
  return rows
}

const quoted = (name: string) => `"${name.replaceAll('"', '""')}"`
const nameOf = ({ schema, name }: Table) => `${quoted(schema)}.${quoted(name)}`

export async function watchTable(sql: Sql, table: Table): Promise<void> {
  await sql.exec(
    `create or replace trigger _realtime after insert or update or delete on ${nameOf(table)}
     for each row execute function realtime.note_change()`,
  )
}

export interface Change {
  id: number
  tableId: number
  type: 'INSERT' | 'UPDATE' | 'DELETE'
  newRow: Record<string, unknown> | null
  oldRow: Record<string, unknown> | null
  changedAt: string
}

/** Which of the changed rows the caller may read, asked of the table itself under his own row rules. */
export async function readableChanges(
  sql: Sql,
  caller: Caller,
  table: Table,
  changes: Change[],
): Promise<number[]> {
  if (!table.hasRowRules || caller.role === 'service_role') return changes.map(({ id }) => id)
  const keys = table.columns.filter(({ isKey }) => isKey)
  // Without a key there is nothing to find the row by.
  if (!keys.length || !keys.every(({ readers }) => readers.includes(caller.role))) return []
  await actAs(sql, caller)
  const { rows } = await sql.query<{ id: number }>(readableQuery(table, keys), [
    JSON.stringify(
      changes.map(({ id, newRow }) => ({
        id,
        ...Object.fromEntries(keys.map(({ name }, at) => [`key_${at}`, newRow?.[name]])),
      })),
    ),
  ])
  return rows.map(({ id }) => id)
}

/**
 * Row by row, by the key: `offset` keeps Postgres from joining them with the whole table, whose rules it would ask for each
 * of half a million rows. The keys get their types outside, for beside row rules it looks up nothing by a value that it has
 * yet to convert, and reads the whole table.
 */
export function readableQuery(table: Table, keys = table.columns.filter(({ isKey }) => isKey)): string {
  const types = keys.map(({ sqlType }, at) => `key_${at} ${sqlType}`)
  const isRow = keys.map(({ name }, at) => `t.${quoted(name)} = c.key_${at}`)
  return `select c.id from jsonb_to_recordset($1::jsonb) c(id int8, ${types.join(', ')})
    where exists (select from ${nameOf(table)} t where ${isRow.join(' and ')} offset 0)`
}
