/*
 * Reads the Postgres catalog and writes the TypeScript source of a `Database` type for the schema
 * `public`. The queries fetch relations, foreign keys, functions, enums and domains;
 * describeSchema indexes them by name and turns each into text between HEAD and FOOT. Views need
 * more work, since the catalog holds neither their foreign keys nor their "not null": traceViews
 * follows their columns back to tables, and both links and nullability are taken from there.
 * Relations are matched by oid and columns by attribute number, names being looked up only for the
 * output.
 */
import type { Sql } from '../db/database'
import { type ColumnRef, columnOrigins, nameOf } from '../rest/viewColumns'

interface Column {
  /**
   * The attribute number in the catalog, by which foreign keys and view origins refer to the
   * column. Dropped columns leave gaps, so it is no index into `columns`.
   */
  number: number
  name: string
  type: string
  /**
   * False if either the column or its type, such as a domain, is declared "not null".
   */
  nullable: boolean
  /** The writer may leave it out. */
  filled: boolean
  /** The writer may not name it. */
  generated: boolean
}

interface Relation {
  id: string
  name: string
  isView: boolean
  columns: Column[]
  /** The stored query of a view. */
  query: string | null
}

interface ForeignKey {
  name: string
  from: string
  /**
   * Paired by position with `targets`: columns[0] refers to targets[0], and so on.
   */
  columns: number[]
  to: string
  targets: number[]
  unique: boolean
}

interface Procedure {
  name: string
  /**
   * Null for a function without arguments, because json_agg over no rows gives null and not an
   * empty list.
   */
  args: { name: string; type: string; mode: string }[] | null
  /**
   * How many input arguments have a default. Postgres allows defaults only at the end of the
   * inputs, so a count is enough to find them.
   */
  optional: number
  returns: string
  many: boolean
}

// A table with secrets stands in `access` and keeps its types: the view in its place differs only in what it hides.
const RELATIONS = `
  select c.oid::text as id, c.relname as name, c.relkind = 'v' as "isView", r.ev_action::text as query, (
    select json_agg(json_build_object('number', a.attnum, 'name', a.attname, 'type', t.typname,
      'nullable', not (a.attnotnull or t.typnotnull), 'filled', a.atthasdef or a.attidentity <> '',
      'generated', a.attgenerated <> '' or a.attidentity = 'a') order by a.attname collate "C")
    from pg_attribute a join pg_type t on t.oid = a.atttypid
    where a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped) as columns
  from pg_class c
  left join pg_rewrite r on r.ev_class = c.oid and r.rulename = '_RETURN'
  where c.relkind in ('r', 'p') and c.relnamespace in ('public'::regnamespace, 'access'::regnamespace)
    or c.relkind = 'v' and c.relnamespace = 'public'::regnamespace
      and to_regclass(format('access.%I', c.relname)) is null
  order by c.relname collate "C"`

/**
 * A key is `unique` when a primary key or unique constraint covers exactly its columns.
 * Containment is tested both ways so that order doesn't matter: a key on (2, 1) matches a
 * constraint on (1, 2), but not one on (1) or (1, 2, 3).
 */
const FOREIGN_KEYS = `
  select f.conname as name, f.conrelid::text as from, to_json(f.conkey) as columns, f.confrelid::text as to,
    to_json(f.confkey) as targets, exists (
      select from pg_constraint u
      where u.conrelid = f.conrelid and u.contype in ('p', 'u') and u.conkey <@ f.conkey and f.conkey <@ u.conkey
    ) as unique
  from pg_constraint f
  where f.contype = 'f'
  order by f.conname collate "C", f.confrelid::regclass::text collate "C"`

/**
 * proallargtypes is null when a function has only input arguments, hence the fall back to
 * proargtypes, and a missing mode then counts as 'i'. Sorting by the identity arguments as well
 * keeps overloads of one name in a fixed order.
 */
const PROCEDURES = `
  select p.proname as name, p.pronargdefaults::int as optional, t.typname as returns, p.proretset as many, (
    select json_agg(json_build_object('name', coalesce(p.proargnames[place], ''), 'type', a.typname,
      'mode', coalesce(p.proargmodes[place]::text, 'i')) order by place)
    from unnest(coalesce(p.proallargtypes, p.proargtypes::oid[])) with ordinality as arg (type, place)
    join pg_type a on a.oid = arg.type) as args
  from pg_proc p join pg_type t on t.oid = p.prorettype
  where p.pronamespace = 'public'::regnamespace and p.prokind = 'f' and t.typname not in ('trigger', 'event_trigger')
  order by p.proname collate "C", pg_get_function_identity_arguments(p.oid) collate "C"`

/**
 * Labels keep the order in which the enum sorts them, while the enums themselves are sorted by
 * name under the "C" collation, so the text doesn't depend on the database's locale.
 */
const ENUMS = `
  select t.typname as name, json_agg(e.enumlabel order by e.enumsortorder) as labels
  from pg_type t join pg_enum e on e.enumtypid = t.oid
  where t.typnamespace = 'public'::regnamespace
  group by t.oid order by t.typname collate "C"`

const DOMAINS = `
  select t.typname as name, b.typname as base
  from pg_type t join pg_type b on b.oid = t.typbasetype
  where t.typtype = 'd' and t.typnamespace = 'public'::regnamespace`

/**
 * Types missing here that are no array, enum, relation or domain become `string` in typeOf, as
 * uuid, text and timestamptz do.
 */
const SCALARS: Record<string, string> = {
  bool: 'boolean',
  json: 'Json',
  jsonb: 'Json',
  void: 'undefined',
  record: 'Record<string, unknown>',
  ...Object.fromEntries(
    ['int2', 'int4', 'int8', 'float4', 'float8', 'numeric'].map((type) => [type, 'number']),
  ),
}

const HEAD = `// Written from the running schema by "npm run backend:types"; changes by hand are lost.

export type Json = string | number | boolean | null | { [key: string]: Json | undefined } | Json[]

/** \`Needed\` names the columns that an insert can't leave out, \`Computed\` those that nobody writes. */
type Table<Row, Needed extends keyof Row, Computed extends keyof Row, Links> = {
  Row: Row
  Insert: { [Name in Needed]: Row[Name] } & { [Name in Exclude<keyof Row, Needed | Computed>]?: Row[Name] }
  Update: { [Name in Exclude<keyof Row, Computed>]?: Row[Name] }
  Relationships: Links
}

type Link<Key, Columns, Relation, Referenced, OneToOne = false> = {
  foreignKeyName: Key
  columns: Columns
  isOneToOne: OneToOne
  referencedRelation: Relation
  referencedColumns: Referenced
}
`

const FOOT = `
type Schema = Database['public']
export type Tables<Name extends keyof (Schema['Tables'] & Schema['Views'])> =
  (Schema['Tables'] & Schema['Views'])[Name]['Row']
export type TablesInsert<Name extends keyof Schema['Tables']> = Schema['Tables'][Name]['Insert']
export type TablesUpdate<Name extends keyof Schema['Tables']> = Schema['Tables'][Name]['Update']
`

/**
 * Backslashes are doubled first; the other way round, those added before quotes would be doubled
 * too and the quote would end the literal.
 */
const literal = (text: string) => `'${text.replaceAll('\\', '\\\\').replaceAll("'", "\\'")}'`
const literals = (texts: string[]) => texts.map(literal)
/**
 * An empty list has to give `never`: as `Needed` or `Computed` of a Table it then excludes no
 * column, where an empty text would not compile.
 */
const union = (texts: string[]) => literals(texts).join(' | ') || 'never'
const tuple = (texts: string[]) => `[${literals(texts).join(', ')}]`

/** The schema `public` as the types that the client library is given. */
export async function describeSchema(sql: Sql): Promise<string> {
  const relations = (await sql.query<Relation>(RELATIONS)).rows
  const foreignKeys = (await sql.query<ForeignKey>(FOREIGN_KEYS)).rows
  const procedures = (await sql.query<Procedure>(PROCEDURES)).rows
  const enums = (await sql.query<{ name: string; labels: string[] }>(ENUMS)).rows
  const domains = new Map(
    (await sql.query<{ name: string; base: string }>(DOMAINS)).rows.map(({ name, base }) => [name, base]),
  )

  const enumNames = new Set(enums.map(({ name }) => name))
  // A table or view has a row type of the same name, so a column or function result of that type
  // is found here by its type name.
  const byName = new Map(relations.map((relation) => [relation.name, relation]))
  const rowType = ({ name, isView }: Relation) =>
    `Database['public']['${isView ? 'Views' : 'Tables'}'][${literal(name)}]['Row']`
  // Postgres names an array type with a leading underscore, so "_int4" becomes `number[]`. An item
  // whose text contains a space is put in brackets first. A domain is resolved through its base
  // type, which may itself be a domain.
  function typeOf(type: string): string {
    if (type.startsWith('_')) {
      const item = typeOf(type.slice(1))
      return item.includes(' ') ? `(${item})[]` : `${item}[]`
    }
    if (enumNames.has(type)) return `Database['public']['Enums'][${literal(type)}]`
    const relation = byName.get(type)
    if (relation) return rowType(relation)
    return SCALARS[type] ?? (domains.has(type) ? typeOf(domains.get(type)!) : 'string')
  }

  const { sources, isRequired } = traceViews(relations)
  // Gives a link for every pair of relations that show the whole key: this one must show all its
  // columns, the target all the referenced ones. If a table and one view both show the referenced
  // id, a single foreign key yields two links, one to each. A key of which even one column is
  // hidden yields none.
  function linksOf(relation: Relation): string[] {
    const own = sources.get(relation)!
    return foreignKeys.flatMap((key) => {
      const columns = key.columns.map((column) => nameOf(own, { relation: key.from, column }))
      if (!columns.every((name) => name !== undefined)) return []
      return relations.flatMap((target) => {
        const shown = sources.get(target)!
        const referenced = key.targets.map((column) => nameOf(shown, { relation: key.to, column }))
        if (!referenced.every((name) => name !== undefined)) return []
        const parts = [literal(key.name), tuple(columns), literal(target.name), tuple(referenced)]
        // `OneToOne` defaults to false in Link, so the fifth argument is written only for a unique
        // key.
        return [`Link<${[...parts, ...(key.unique ? ['true'] : [])].join(', ')}>`]
      })
    })
  }

  function describe(relation: Relation): string {
    const { name, columns, isView } = relation
    const fields = columns.map((column) => {
      // The catalog doesn't mark a view's columns "not null", so for views the answer comes from
      // the table behind the column.
      const nullable = isView ? !isRequired(relation, column) : column.nullable
      return `        ${column.name}: ${typeOf(column.type)}${nullable ? ' | null' : ''}`
    })
    const links = linksOf(relation).map((link) => `        ${link},`)
    const relationships = links.length ? `[\n${links.join('\n')}\n      ]` : '[]'
    const row = `{\n${fields.join('\n')}\n      }`
    if (isView) return `      ${name}: {\n      Row: ${row}\n      Relationships: ${relationships}\n      }`
    // A column must be given on insert only if it can't be null, has no default or identity, and
    // isn't generated.
    const needed = columns.filter(({ nullable, filled, generated }) => !nullable && !filled && !generated)
    const computed = columns.filter(({ generated }) => generated)
    const names = (list: Column[]) => union(list.map((column) => column.name))
    return `      ${name}: Table<${row}, ${names(needed)}, ${names(computed)}, ${relationships}>`
  }

  function signature({ args, optional, returns, many }: Procedure): string {
    // Mode 'b' (in and out) belongs to both lists: the caller passes it and the result contains
    // it. 'v' is a variadic input, 't' a column of "returns table".
    const given = (args ?? []).filter(({ mode }) => ['i', 'b', 'v'].includes(mode))
    const columns = (args ?? []).filter(({ mode }) => ['o', 'b', 't'].includes(mode))
    // With three inputs and one default, only index 2 reaches 3 - 1 and gets the question mark.
    const fields = given.map(({ name, type }, at) =>
      at >= given.length - optional ? `${name}?: ${typeOf(type)} | null` : `${name}: ${typeOf(type)}`,
    )
    // Only a function with several output columns returns `record`; with a single one Postgres
    // reports that column's own type, which typeOf handles.
    const result =
      returns === 'record' && columns.length
        ? `{ ${columns.map(({ name, type }) => `${name}: ${typeOf(type)}`).join('; ')} }`
        : typeOf(returns)
    const relation = byName.get(returns)
    // Tells the client library that the rows can be selected from and embedded into like the table's.
    const rows = relation
      ? `; SetofOptions: { from: '*'; to: ${literal(relation.name)}; isOneToOne: ${!many}; isSetofReturn: ${many} }`
      : ''
    return `{ Args: ${fields.length ? `{ ${fields.join('; ')} }` : 'never'}; Returns: ${result}${many ? '[]' : ''}${rows} }`
  }

  // Overloads share one key in the output, their signatures joined as a union, since a repeated
  // key would not compile.
  const overloads = new Map<string, string[]>()
  for (const procedure of procedures) {
    overloads.set(procedure.name, [...(overloads.get(procedure.name) ?? []), signature(procedure)])
  }
  const section = (name: string, lines: string[]) =>
    `    ${name}: ${lines.length ? `{\n${lines.join('\n')}\n    }` : '{ [_ in never]: never }'}`
  return `${HEAD}
export type Database = {
  public: {
${section('Tables', relations.filter(({ isView }) => !isView).map(describe))}
${section('Views', relations.filter(({ isView }) => isView).map(describe))}
${section(
  'Functions',
  [...overloads].map(([name, signatures]) => `      ${name}: ${signatures.join(' | ')}`),
)}
${section(
  'Enums',
  enums.map(({ name, labels }) => `      ${name}: ${union(labels)}`),
)}
    CompositeTypes: { [_ in never]: never }
  }
}
${FOOT}`
}

/** Follows the columns of views to the tables that hold them. */
function traceViews(relations: Relation[]) {
  const byId = new Map(relations.map((relation) => [relation.id, relation]))
  // Null marks a table, where tracing ends; a view has the origins of its columns, read from its
  // stored query.
  const views = new Map(relations.map(({ id, query }) => [id, query === null ? null : columnOrigins(query)]))
  // Goes down through views on views until it reaches something without origins: a table, or a
  // relation that wasn't listed. Gives undefined when a view's column has no origin recorded.
  function baseOf(ref: ColumnRef): ColumnRef | undefined {
    const origins = views.get(ref.relation)
    if (!origins) return ref
    const origin = origins.get(ref.column)
    return origin && baseOf(origin)
  }
  const sources = new Map(
    relations.map((relation) => [
      relation,
      new Map(
        relation.columns.flatMap(({ name, number }) => {
          // Columns without a base are left out of the map, so they can neither carry a link nor
          // count as required.
          const base = baseOf({ relation: relation.id, column: number })
          return base ? [[name, base] as const] : []
        }),
      ),
    ]),
  )
  /** An outer join may leave any column empty, so only a view without one keeps "not null". */
  function isRequired(relation: Relation, { name }: Column): boolean {
    // An inner join is stored as ":jointype 0". Any other number in the query makes every column
    // of this view nullable, even those from the side that is always there.
    const base = sources.get(relation)?.get(name)
    if (!base || /:jointype [^0]/.test(relation.query ?? '')) return false
    // A base table that wasn't listed can't be looked up, so its column counts as nullable.
    return (
      byId.get(base.relation)?.columns.some(({ number, nullable }) => number === base.column && !nullable) ??
      false
    )
  }
  return { sources, isRequired }
}
