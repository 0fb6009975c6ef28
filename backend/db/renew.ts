import { loadSchema } from '../schema/load'
import { PLATFORM } from '../schema/recordSchema'
import type { Sql } from './database'

/*
 * What this release asks of the rows of the last one. `renew.test.ts` names what is missing here; it goes when the release after
 * next is made, for nobody skips two. All of it must bear being done twice: whoever follows each change renews several times in
 * one release.
 */

/** A sale whose entry isn't found would be posted again. */
const RENAMED_SOURCES = `case source_module when 'pos' then 'pos_sale' when 'house_account' then 'patron_account' else source_module end`

/**
 * Statements over the old tables, which lie in `before_public`, `before_internal` and so on, for what a column can't tell: a table
 * with another name (`alter table if exists before_public.vendors rename to suppliers`), or rows of which a new key allows one.
 */
const FIRST_STEPS: readonly string[] = [
  // For a while each renewal brought the country's holidays once more.
  `delete from before_public.hr_public_holidays as again using before_public.hr_public_holidays as first
   where again.tenant_id is null and first.tenant_id is null and again.id > first.id
     and (again.country, again.holiday_date, again.name) = (first.country, first.holiday_date, first.name)`,
]

/**
 * What a column holds in older rows, by `schema.table.column`: an expression over the old row. Needed where it can't be empty and
 * has no default, where it had another name (which then is given up) or kind, and where a new check would refuse what was there.
 * Rows that have the column already keep it, unless the expression names it.
 */
export const FIRST_VALUES: Record<string, string> = {
  'public.journal_entries.source_module': RENAMED_SOURCES,
  'internal.unposted_sources.source_module': RENAMED_SOURCES,
}

/** Columns and tables that this release has given up, with what they held. */
const GIVEN_UP: readonly string[] = []

/** What companies get when they open since this release, for those that are open already and haven't got it. */
const LATE_GIFTS: readonly string[] = []

/** Where tables lie, and procedures. Live channels keep nothing that outlasts a start. */
const SCHEMAS = ['public', 'internal', 'access', 'imports', 'auth', 'storage', 'realtime']
const FORGOTTEN = ['realtime', 'imports']
const KEPT = SCHEMAS.filter((name) => !FORGOTTEN.includes(name))
const BEFORE = 'before_'

interface Table {
  home: string
  name: string
  old: string
  /** All that can be written, and of these what the old table has too. */
  columns: string[]
  common: string[]
  /** Can't be empty, and the old rows have none. */
  missing: string[]
  /** Were of a kind that doesn't simply pass into today's: a number would lose its decimals. */
  changed: string[]
  isSeeded: boolean
}

/** Each table beside the one that it was: in the same schema, or else the only one of its name, for some move to another. */
const PAIRS = `
  select new.oid as new, old.oid as old, n.nspname as home, new.relname as name
  from pg_class new join pg_namespace n on n.oid = new.relnamespace
  cross join lateral (
    select o.oid from pg_class o join pg_namespace m on m.oid = o.relnamespace
    where o.relname = new.relname and o.relkind = 'r' and starts_with(m.nspname, '${BEFORE}')
    order by m.nspname = '${BEFORE}' || n.nspname desc limit 1) as old
  where new.relkind = 'r' and n.nspname = any ($1) and new.relname <> 'deployment'`

/** What old and new have in common. A column that is new begins with its default. */
const TABLES = `
  select home, name, pairs.old::regclass::text as old,
    array_agg(quote_ident(a.attname) order by a.attnum) as columns,
    coalesce(array_agg(quote_ident(a.attname)) filter (where old.attname is not null), '{}') as common,
    coalesce(array_agg(quote_ident(a.attname))
      filter (where old.attname is null and a.attnotnull and not a.atthasdef and a.attidentity = ''), '{}') as missing,
    coalesce(array_agg(quote_ident(a.attname)) filter (
      where a.atttypmod not in (-1, old.atttypmod) or a.atttypid <> old.atttypid and not exists (
        select from pg_cast where (castsource, casttarget, castcontext) = (old.atttypid, a.atttypid, 'i'))), '{}') as changed,
    (xpath('//c/text()', query_to_xml(format('select exists (select from %I.%I) as c', home, name), false, true, '')))[1]::text = 'true'
      as "isSeeded"
  from (${PAIRS}) as pairs
  join pg_attribute a on a.attrelid = pairs.new and a.attnum > 0 and not a.attisdropped and a.attgenerated = ''
  left join pg_attribute old on old.attrelid = pairs.old and old.attname = a.attname and not old.attisdropped
  group by pairs.new, pairs.old, home, name order by home, name`

/** Columns that went, and whole tables. */
const LOST = `
  select distinct substr(n.nspname, ${BEFORE.length + 1}) || '.' || old.relname ||
      case when pairs.new is null then '' else '.' || a.attname end as name,
    format('select exists (select from %I.%I where %s) as holds', n.nspname, old.relname,
      case when pairs.new is null then 'true' else format('%I is not null', a.attname) end) as question
  from pg_class old join pg_namespace n on n.oid = old.relnamespace
  join pg_attribute a on a.attrelid = old.oid and a.attnum > 0 and not a.attisdropped and a.attgenerated = ''
  left join (${PAIRS}) as pairs on pairs.old = old.oid
  left join pg_attribute kept on kept.attrelid = pairs.new and kept.attname = a.attname and not kept.attisdropped
    and kept.attgenerated = ''
  where old.relkind = 'r' and n.nspname = any (select '${BEFORE}' || unnest($1::text[])) and kept.attname is null
    and old.relname <> 'deployment'
  order by 1`

const SEQUENCES = `
  select setval(pg_get_serial_sequence(pairs.new::regclass::text, a.attname), last)
  from (${PAIRS}) as pairs
  join pg_attribute a on a.attrelid = pairs.new and a.attidentity <> ''
  join pg_attribute old on old.attrelid = pairs.old and old.attname = a.attname and old.attidentity <> ''
  cross join lateral pg_sequence_last_value(pg_get_serial_sequence(pairs.old::regclass::text, old.attname)::regclass) as last
  where last is not null`

/** Whoever still runs the last release waits: what he wrote into a table that was moved already would be lost. */
const LOCK = `
  select 'lock table ' || string_agg(format('%I.%I', nspname, relname), ', ') as line
  from pg_class join pg_namespace n on n.oid = relnamespace where relkind = 'r' and nspname = any ($1)`

/** References that the old rows were never held to: made once more, for that is when Postgres looks at all rows. */
const NEW_KEYS = `
  with keys as (
    select conrelid, n.nspname as home, relname as name, conname,
      regexp_replace(pg_get_constraintdef(k.oid), '${BEFORE}|\\mpublic\\.', '', 'g') as definition
    from pg_constraint k join pg_class on pg_class.oid = conrelid join pg_namespace n on n.oid = relnamespace
    where contype = 'f'
  )
  select format('alter table %1$I.%2$I drop constraint %3$I, add constraint %3$I %4$s', home, name, conname, definition) as line
  from keys where home = any ($1) and not exists (
    select from keys old where old.home = '${BEFORE}' || keys.home and (old.name, old.definition) = (keys.name, keys.definition))`

/** What this release has no place for, without having given it up. */
async function findLost(sql: Sql): Promise<{ name: string; question: string }[]> {
  const { rows } = await sql.query<{ name: string; question: string }>(LOST, [KEPT])
  return rows.filter(({ name }) => !GIVEN_UP.includes(name))
}

/** An older release started by mistake would throw away what the newer one has learnt to keep. Gives what is lost without harm. */
async function refuseLoss(sql: Sql): Promise<string[]> {
  const held: string[] = []
  const lost = await findLost(sql)
  for (const { name, question } of lost) {
    const { rows } = await sql.query<{ holds: boolean }>(question)
    if (rows[0]!.holds) held.push(name)
  }
  if (held.length > 0) {
    throw new Error(
      `This release has no place for ${held.join(', ')}. Is it older than the one that ran last? If not, backend/db/renew.ts has to say what becomes of that.`,
    )
  }
  return lost.map(({ name }) => name)
}

async function moveRows(sql: Sql, { home, name, old, columns, common, missing, changed, isSeeded }: Table) {
  const table = `${home}.${name}`
  const given = (column: string): string | undefined => {
    const value = FIRST_VALUES[`${table}.${column}`]
    return common.includes(column) && !value?.includes(column) ? column : value
  }
  const unknown = [
    ...missing.filter((column) => !given(column)),
    ...changed.filter((column) => given(column) === column),
  ]
  if (unknown.length > 0) {
    const { rows } = await sql.query(`select from ${old} limit 1`)
    if (rows.length > 0) {
      throw new Error(
        `Older rows of ${table} have no ${unknown.join(', ')}, or of another kind (FIRST_VALUES)`,
      )
    }
    return
  }
  const into = columns.filter(given)
  const insert = `insert into ${table} (${into.join(', ')}) overriding system value select ${into.map(given).join(', ')} from ${old}`
  if (!isSeeded) return sql.exec(insert)
  // Lists that come with the schema. The server's own are this release's; of the others people may have changed what was there.
  if (home !== 'public') return sql.exec(`${insert} on conflict do nothing`)
  const all = columns.join(', ')
  await sql.exec(`
    create temporary table seeded on commit drop as select ${all} from ${table};
    delete from ${table};
    ${insert};
    insert into ${table} (${all}) overriding system value select ${all} from seeded on conflict do nothing;
    drop table seeded`)
}

/** Which row it is stands in the detail, if that names its key alone; else the whole row, which belongs in no log. */
function sayWhere(error: Error & { detail?: string }): never {
  const key = error.detail?.startsWith('Key ') ? ` ${error.detail}` : ''
  throw new Error(`${error.message}.${key} What older rows get is said in backend/db/renew.ts.`)
}

/**
 * Gives a database that is in use the schema of this release: it is made anew, exactly as for a new company, and the rows move
 * over. To be called in a transaction: what doesn't succeed then has changed nothing. Gives the columns and tables that went, all
 * of them empty.
 */
export async function renewSchema(sql: Sql): Promise<string[]> {
  const { rows: locks } = await sql.query<{ line: string }>(LOCK, [KEPT])
  for (const { line } of locks) await sql.exec(line)
  await sql.exec('drop publication if exists supabase_realtime')
  for (const schema of SCHEMAS) await sql.exec(`alter schema ${schema} rename to ${BEFORE}${schema}`)
  await sql.exec(
    'create schema public; grant usage on schema public to public; set local search_path = public',
  )
  await sql.exec(PLATFORM)
  await loadSchema(sql)
  // Keys run in a circle, and triggers would do again what they did then.
  await sql.exec('set local session_replication_role = replica')
  for (const step of FIRST_STEPS) await sql.exec(step)
  const lost = await refuseLoss(sql)
  const { rows: tables } = await sql.query<Table>(TABLES, [KEPT])
  for (const table of tables) await moveRows(sql, table).catch(sayWhere)
  await sql.query(SEQUENCES, [KEPT])
  await sql.exec('set local session_replication_role = origin')
  const { rows: keys } = await sql.query<{ line: string }>(NEW_KEYS, [KEPT])
  for (const { line } of keys) await sql.exec(line).catch(sayWhere)
  for (const gift of LATE_GIFTS) await sql.exec(gift)
  for (const schema of SCHEMAS) await sql.exec(`drop schema ${BEFORE}${schema} cascade`)
  // Without it the first hours plan each query as for empty tables.
  await sql.exec('analyze')
  return lost
}
