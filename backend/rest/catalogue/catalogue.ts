/*
 * Reads Postgres's system tables and builds from them what the public schema offers: relations
 * with columns, keys and links, functions by name, and the types a cast may name. Views have no
 * keys of their own, so their columns are traced to the base tables first, and the tables' keys
 * are then carried over to whatever shows those columns. Functions come last, since their row
 * types are looked up among the relations. The version is a cheap fingerprint by which a holder of
 * the catalogue can tell that it is out of date.
 */
import type { Sql } from '../../db/database'
import { type ColumnRef, columnOrigins, nameOf } from '../viewColumns'
import { type Link, linkRelations } from './links'

export interface Column {
  name: string
  /** The type as SQL writes it, with its length or precision. */
  type: string
  /** The type that a compared value is read as: without length, and for a domain what it stands on. */
  valueType: string
  /** The SQL expression that fills the column when a row doesn't name it. */
  default: string | null
}

export interface Relation {
  id: string
  name: string
  isView: boolean
  columns: Map<string, Column>
  primaryKey: string[]
  links: Link[]
}

export interface Procedure {
  name: string
  /** What callers pass, in order; an unnamed argument has the name ''. */
  args: { name: string; type: string; required: boolean; variadic: boolean }[]
  returns: 'nothing' | 'value' | 'row'
  many: boolean
  /** The columns of the returned rows; null where there are none to name. */
  row: Relation | null
}

export interface Catalogue {
  relations: Map<string, Relation>
  procedures: Map<string, Procedure[]>
  /** Types by every name that a cast may use. */
  types: Map<string, string>
  /** Changes whenever a table, column, key, view or function of the schema does. */
  version: string
}

interface RelationRow {
  id: string
  name: string
  kind: string
  /**
   * Null for a relation without columns, as json_agg gives null over no rows.
   */
  columns: (Column & { number: number })[] | null
}
interface KeyRow {
  name: string
  kind: 'p' | 'u' | 'f'
  relation: string
  columns: number[]
  target: string
  targetColumns: number[] | null
}
interface ProcedureRow {
  name: string
  names: string[] | null
  /**
   * Postgres leaves this null when all arguments are plain inputs.
   */
  modes: string[] | null
  types: string[] | null
  defaults: number
  variadic: boolean
  many: boolean
  returns: string
  returnsKind: string
  returnsRelation: string
}

/** A key between two base tables. Either may be hidden behind views, or stand in a schema that isn't exposed. */
export interface ForeignKey {
  /**
   * Relations are given by oid and columns by their number in the table, not by name, so a renamed
   * column in a view still matches.
   */
  name: string
  from: { relation: string; columns: number[]; unique: boolean }
  to: { relation: string; columns: number[] }
}

/**
 * A changed catalogue row carries the number of the transaction that wrote it, so the sum moves;
 * an added or dropped row moves the count. Three rows written by 10, 10 and 12 give "3.32", and
 * after transaction 20 rewrites the first, "3.42". Constraints, rules, defaults and types are
 * counted in every schema, so a change elsewhere can move the version too.
 */
const VERSION = `
  select concat_ws('.',
    (select concat_ws('.', count(*), sum(a.xmin::text::bigint)) from pg_attribute a
      join pg_class c on c.oid = a.attrelid where c.relnamespace = 'public'::regnamespace),
    (select concat_ws('.', count(*), sum(xmin::text::bigint)) from pg_constraint),
    (select concat_ws('.', count(*), sum(xmin::text::bigint)) from pg_rewrite),
    (select concat_ws('.', count(*), sum(xmin::text::bigint)) from pg_attrdef),
    (select concat_ws('.', count(*), sum(xmin::text::bigint)) from pg_type),
    (select concat_ws('.', count(*), sum(xmin::text::bigint)) from pg_proc
      where pronamespace = 'public'::regnamespace)) as version`

/**
 * A varchar(20) column has the type "character varying(20)" and the valueType "character varying".
 * Generated columns get no default, as they can't be written, and identity columns get the nextval
 * call of their sequence. Composite types (kind 'c') are read along with tables and views.
 */
const RELATIONS = `
  select c.oid::text as id, c.relname as name, c.relkind as kind, (
    select json_agg(json_build_object(
      'number', a.attnum,
      'name', a.attname,
      'type', format_type(a.atttypid, a.atttypmod),
      'valueType', format_type(case when t.typtype = 'd' then t.typbasetype else t.oid end, -1),
      'default', case
        when a.attgenerated <> '' then null
        when a.attidentity <> '' then format('nextval(%L)',
          pg_get_serial_sequence(format('%I.%I', 'public', c.relname), a.attname))
        else pg_get_expr(d.adbin, d.adrelid) end
    ) order by a.attnum)
    from pg_attribute a
    join pg_type t on t.oid = a.atttypid
    left join pg_attrdef d on d.adrelid = a.attrelid and d.adnum = a.attnum
    where a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped
  ) as columns
  from pg_class c
  where c.relnamespace = 'public'::regnamespace and c.relkind in ('r', 'p', 'f', 'v', 'm', 'c')`

/**
 * The copies of a key that Postgres keeps on partitions have a parent and are skipped, and so are
 * constraints of domains, which belong to no relation.
 */
const KEYS = `
  select conname as name, contype as kind, conrelid::text as relation, to_json(conkey) as columns,
    confrelid::text as target, to_json(confkey) as "targetColumns"
  from pg_constraint
  where contype in ('p', 'u', 'f') and conparentid = 0 and conrelid <> 0
  order by conname`

/**
 * Views outside public are read too, because an exposed view may stand on a hidden one. The stored
 * query tree tells which column each output comes from.
 */
const VIEWS = `
  select r.ev_class::text as id, r.ev_action::text as query
  from pg_rewrite r join pg_class c on c.oid = r.ev_class
  where r.rulename = '_RETURN'
    and c.relnamespace not in ('pg_catalog'::regnamespace, 'information_schema'::regnamespace)`

/**
 * The full list of argument types is null when there are only inputs, hence the fallback to the
 * input types. Trigger functions are left out, as they can't be called directly.
 */
const PROCEDURES = `
  select p.proname as name, to_json(p.proargnames) as names, to_json(p.proargmodes::text[]) as modes, (
      select json_agg(format_type(arg.type, null) order by arg.place)
      from unnest(coalesce(p.proallargtypes, p.proargtypes::oid[])) with ordinality as arg (type, place)
    ) as types,
    p.pronargdefaults::int as defaults, p.provariadic <> 0 as variadic, p.proretset as many,
    format_type(p.prorettype, null) as returns, t.typtype as "returnsKind", t.typrelid::text as "returnsRelation"
  from pg_proc p join pg_type t on t.oid = p.prorettype
  where p.pronamespace = 'public'::regnamespace and p.prokind = 'f'
    and p.prorettype not in ('trigger'::regtype, 'event_trigger'::regtype)`

const TYPES = `
  select typname as name, format_type(oid, -1) as type
  from pg_type
  where typtype in ('b', 'd', 'e', 'r', 'm') and typcategory <> 'A'
    and typnamespace in ('pg_catalog'::regnamespace, 'public'::regnamespace)`

/** Names that SQL accepts for a type beside the one in its catalogue. */
const TYPE_ALIASES = { int: 'integer', decimal: 'numeric', float: 'double precision', char: 'bpchar' }

export async function catalogueVersion(sql: Sql): Promise<string> {
  return (await sql.query<{ version: string }>(VERSION)).rows[0]!.version
}

export async function readCatalogue(sql: Sql): Promise<Catalogue> {
  // Read before everything else. If the schema changes during the reads, the catalogue carries the
  // older version and is seen as outdated; read last, the version could hide the change.
  const version = await catalogueVersion(sql)
  const relationRows = (await sql.query<RelationRow>(RELATIONS)).rows
  const keyRows = (await sql.query<KeyRow>(KEYS)).rows
  const viewRows = (await sql.query<{ id: string; query: string }>(VIEWS)).rows
  const procedureRows = (await sql.query<ProcedureRow>(PROCEDURES)).rows
  const typeRows = (await sql.query<{ name: string; type: string }>(TYPES)).rows

  const byId = new Map<string, Relation>()
  const relations = new Map<string, Relation>()
  const sources = new Map<Relation, Map<string, ColumnRef>>()
  const views = new Map(viewRows.map((view) => [view.id, columnOrigins(view.query)]))
  for (const row of relationRows) {
    const relation: Relation = {
      id: row.id,
      name: row.name,
      isView: row.kind === 'v' || row.kind === 'm',
      columns: new Map(row.columns?.map(({ number: _, ...column }) => [column.name, column])),
      primaryKey: [],
      links: [],
    }
    byId.set(row.id, relation)
    // A composite type has columns, so that procedures may return it, but no rows of its own.
    if (row.kind === 'c') continue
    relations.set(row.name, relation)
    // Columns that a view computes have no base column and are left out of the sources, so no key
    // can rest on them.
    const refs = row.columns?.flatMap(({ name, number }) => {
      const ref = baseColumn({ relation: row.id, column: number }, views)
      return ref ? [[name, ref] as const] : []
    })
    sources.set(relation, new Map(refs))
  }

  // Primary keys count as unique sets as well. A foreign key whose own columns form such a set has
  // at most one row for each target.
  const uniqueSets = new Set(
    keyRows.filter((key) => key.kind !== 'f').map((key) => columnSet(key.relation, key.columns)),
  )
  for (const [relation, columns] of sources) {
    // The table behind the first traced column lends its primary key. It is taken only if all its
    // columns are shown: a view that shows one half of a two-column key keeps an empty primaryKey,
    // since that half alone needn't tell rows apart.
    const [base] = columns.values()
    const key = keyRows.find(({ kind, relation }) => kind === 'p' && relation === base?.relation)
    const names = key?.columns.map((column) => nameOf(columns, { relation: key.relation, column }))
    if (names?.every((name) => name !== undefined)) relation.primaryKey = names
  }
  const foreignKeys = keyRows
    .filter((key) => key.kind === 'f')
    .map(
      (key): ForeignKey => ({
        name: key.name,
        from: {
          relation: key.relation,
          columns: key.columns,
          unique: uniqueSets.has(columnSet(key.relation, key.columns)),
        },
        to: { relation: key.target, columns: key.targetColumns! },
      }),
    )
  linkRelations(sources, foreignKeys)

  const procedures = new Map<string, Procedure[]>()
  // Overloaded functions share a name, so each name holds a list.
  for (const row of procedureRows) {
    procedures.set(row.name, [...(procedures.get(row.name) ?? []), procedureOf(row, byId)])
  }
  // Each type is found by its catalogue name and by its SQL name, so int4 and integer both lead to
  // integer. The aliases are set last to win over an entry of the same name: Postgres has an
  // internal type called "char".
  const types = new Map(typeRows.flatMap(({ name, type }) => [[name, type] as const, [type, type] as const]))
  for (const [alias, type] of Object.entries(TYPE_ALIASES)) types.set(alias, type)
  return { relations, procedures, types, version }
}

/**
 * The same columns give the same text in any order: columns 3 and 1 of relation 16400 become
 * "16400:1,3". The copy keeps sort from reordering the caller's array.
 */
function columnSet(relation: string, columns: number[]): string {
  return `${relation}:${[...columns].sort((a, b) => a - b).join(',')}`
}

/** Follows a column through views on views down to the table that holds it. */
function baseColumn(ref: ColumnRef, views: Map<string, Map<number, ColumnRef>>): ColumnRef | undefined {
  // What isn't a view is already the base. A computed column at any level ends the search with
  // undefined.
  const view = views.get(ref.relation)
  if (!view) return ref
  const origin = view.get(ref.column)
  return origin && baseColumn(origin, views)
}

function procedureOf(row: ProcedureRow, byId: Map<string, Relation>): Procedure {
  const all = (row.types ?? []).map((type, index) => ({
    name: row.names?.[index] ?? '',
    type,
    mode: row.modes?.[index] ?? 'i',
  }))
  // An inout argument (mode 'b') is passed and returned, so it stands in both lists.
  const passed = all.filter(({ mode }) => 'ibv'.includes(mode))
  const returned = all.filter(({ mode }) => 'obt'.includes(mode))
  // Defaults belong to the last arguments that are passed: of three with one default, the first
  // two are required. A variadic one may be left out even without a default.
  const procedure: Procedure = {
    name: row.name,
    args: passed.map(({ name, type, mode }, index) => ({
      name,
      type,
      required: index < passed.length - row.defaults && mode !== 'v',
      variadic: mode === 'v',
    })),
    returns: row.returns === 'void' ? 'nothing' : 'value',
    many: row.many,
    row: null,
  }
  // A named row type is looked up by its relation's oid, composite types included. One from
  // outside the public schema isn't found and leaves the row null.
  if (row.returnsKind === 'c') {
    return { ...procedure, returns: 'row', row: byId.get(row.returnsRelation) ?? null }
  }
  // Out arguments and "returns table" columns have no relation behind them, so one is made up from
  // their names and types, without keys or links.
  if (returned.length > 0) {
    const columns = returned.map(({ name, type }) => ({ name, type, valueType: type, default: null }))
    const row: Relation = {
      id: '',
      name: procedure.name,
      isView: true,
      columns: new Map(columns.map((column) => [column.name, column])),
      primaryKey: [],
      links: [],
    }
    return { ...procedure, returns: 'row', row }
  }
  return procedure
}
