/*
 * Builds the complete statement for a read, an insert, an update, a delete or a procedure call.
 * Each answers with a single row of body, row count and total, as Postgres itself assembles the
 * reply's text. Changes and calls do their work in a common table expression, from which the outer
 * query selects the reply. The relation is planned first, then one writer produces all the pieces,
 * and its parameters are taken when the text is complete. For a change the reply is written before
 * the change, because it decides which columns have to be returned.
 */
import type { Catalogue, Column, Procedure, Relation } from '../catalogue/catalogue'
import { refuse, UnknownName } from '../errors'
import { filledColumns, type Payload } from '../parser/body'
import type { Format, Preferences } from '../parser/preferences'
import type { Query } from '../parser/query'
import { quoteName, SqlWriter } from './expressions'
import { type PlannedNode, planNodes } from './plan'

/**
 * `parameters[0]` is the value of `$1` in the text, and so on.
 */
export interface Statement {
  text: string
  parameters: string[]
}

/** The one row that every statement answers with. */
export interface Answer {
  /** The reply's body as it goes out; null when none was asked for. */
  body: string | null
  /** Rows in the body, or rows changed. */
  rows: number
  /** Rows without limit and offset, when a read counts them. */
  total: number | null
}

export interface Wishes {
  catalogue: Catalogue
  maxRows: number
  query: Query
  preferences: Preferences
  format: Format
  /** HEAD requests and changes without a representation need no rows. */
  withBody: boolean
}

/** What changed or was called is read from a common table expression of this name. */
const SOURCE = 'source'

export function readStatement(relation: Relation, wishes: Wishes): Statement {
  const writer = new SqlWriter(wishes.catalogue, wishes.maxRows)
  const node = planNodes(relation, wishes.query)
  // Properties are evaluated in order, so `text` must stand before `parameters`: the list is a
  // copy and would miss values added afterwards.
  return { text: selectPage(writer, node, tableName(relation), wishes), parameters: writer.parameters }
}

/** Reads a page of the node's rows from `source`. */
function selectPage(writer: SqlWriter, node: PlannedNode, source: string, wishes: Wishes): string {
  // Used for the page and again for the full count. It holds the filters but neither order nor
  // limit, so the second use sees all matching rows.
  const from = `from ${source} as ${node.alias}${clause('where', [...writer.ownConditions(node), ...writer.innerJoins(node)])}`
  const { list, body } = bodyOf(writer, node, wishes)
  // Without a body only the number of rows matters, and sorting doesn't change it.
  const order = wishes.withBody ? writer.order(node) : ''
  let total = 'null'
  // With limit 10 and offset 20, a page of 7 rows means 27 in total. A full page may have more
  // behind it, and an empty page at offset 20 may lie past the end, so both are counted again. An
  // empty page at offset 0 means a total of 0.
  if (wishes.preferences.count) {
    const number = (value: number) => `${writer.parameter(String(value))}::bigint`
    const offset = number(node.scope.offset)
    // A page that isn't full tells the total by itself, and the second count is never run.
    total = `case when count(*) < ${number(writer.limitOf(node))} and (count(*) > 0 or ${offset} = 0)
      then ${offset} + count(*) else (select count(*) ${from}) end`
  }
  // Aggregates without `group by` yield one row even over an empty page. The limit stands in the
  // inner query, since outside it would cut that one row and not the page.
  return `select ${body} as body, count(*)::int as rows, (${total})::int as total
    from (select ${list} ${from}${order}${writer.range(node)}) as r`
}

/** Reads what a change returned. Its filters have done their work, and the rows may no longer match them. */
function selectChanged(writer: SqlWriter, node: PlannedNode, wishes: Wishes): string {
  // With no fields to show, the changed rows only have to be counted.
  if (!wishes.withBody) return `select null as body, count(*)::int as rows, null::int as total from ${SOURCE}`
  const { list, body } = bodyOf(writer, node, wishes)
  const where = clause('where', writer.innerJoins(node))
  // `range` always writes a limit. It is left out when the request names neither limit nor offset,
  // so the reply then shows the changed rows without the cap of `maxRows`.
  const isPage = node.scope.limit !== undefined || node.scope.offset > 0
  const page = isPage ? writer.range(node) : ''
  // `rows` is counted from the source, so it includes changed rows that a page or an inner embed
  // keeps out of the body.
  return `select ${body} as body, (select count(*) from ${SOURCE})::int as rows, null::int as total
    from (select ${list} from ${SOURCE} as ${node.alias}${where}${writer.order(node)}${page}) as r`
}

/**
 * The two parts belong together: `list` goes into the inner select, and `body` aggregates that
 * select's rows under the alias `r`.
 */
function bodyOf(writer: SqlWriter, node: PlannedNode, wishes: Wishes): { list: string; body: string } {
  if (!wishes.withBody) return { list: '', body: 'null' }
  if (wishes.format.csv) return csvOf(writer, node)
  // For a single object the first element is taken; with no rows `json_agg` is null and the body
  // stays null. A list falls back to `[]`.
  const { single, stripNulls } = wishes.format
  const rows = stripNulls ? 'json_strip_nulls(json_agg(r.*))' : 'json_agg(r.*)'
  return {
    list: writer.fieldList(node),
    body: single ? `(${rows} -> 0)::text` : `coalesce(${rows}, '[]')::text`,
  }
}

/** A row's own text form is a line of CSV in brackets, except that it doubles backslashes. */
function csvOf(writer: SqlWriter, node: PlannedNode): { list: string; body: string } {
  const fields = writer.fields(node, true)
  // CSV and SQL both quote by wrapping in double quotes and doubling those inside, which is why
  // `quoteName` serves for a header.
  const header = fields.map(({ name }) => (/[",\n\r]/.test(name) ? quoteName(name) : name)).join(',')
  // `(1,"a,b")` loses its outer brackets and becomes `1,"a,b"`. The template halves the
  // backslashes written here, so SQL replaces two by one.
  const line = `replace(substr(r.line, 2, length(r.line) - 2), '\\\\', '\\')`
  const row = fields.map(({ sql }) => sql).join(', ')
  // `concat_ws` skips nulls: without rows `string_agg` is null, and the body is the header alone,
  // with no line break after it.
  return {
    list: `cast(row(${row}) as text) as line`,
    body: `concat_ws(chr(10), ${writer.parameter(header)}, string_agg(${line}, chr(10)))`,
  }
}

export function insertStatement(relation: Relation, payload: Payload, wishes: Wishes): Statement {
  const { query, preferences } = wishes
  // An unknown column is refused here, before any SQL is written.
  const columns = knownColumns(relation, filledColumns(payload, query.columns))
  const names = columns.map(({ name }) => quoteName(name)).join(', ')
  const writer = new SqlWriter(wishes.catalogue, wishes.maxRows)
  // All rows travel as one JSON parameter, so their number doesn't count towards the limit on
  // parameters.
  const json = `${writer.parameter(payload.json)}::json`

  let rows: string
  if (columns.length === 0) {
    // No columns are given, but each element still makes a row, filled with the table's defaults.
    rows = `select from json_array_elements(${json})`
  } else if (preferences.missingAsDefault) {
    const values = columns.map(({ name, default: filler }) => {
      const given = `v.${quoteName(name)}`
      // Without a default a missing key ends up as null, which is what the record gives already.
      if (filler === null) return given
      // `->` yields an SQL null only when the key is absent. `{"a": null}` therefore stores null,
      // while `{}` gets the default.
      return `case when r.row -> ${writer.parameter(name)} is null then ${filler} else ${given} end`
    })
    // `lateral` pairs each object with its own typed record, so the raw JSON is at hand to tell a
    // missing key from a null one.
    rows = `select ${values.join(', ')} from json_array_elements(${json}) as r (row),
      lateral json_to_record(r.row) as v (${definitions(columns)})`
  } else {
    // Here a key that an object lacks is simply inserted as null.
    rows = `select ${names} from json_to_recordset(${json}) as v (${definitions(columns)})`
  }
  // SQL doesn't accept an empty pair of brackets as a column list.
  const target = columns.length === 0 ? '' : ` (${names})`
  const conflict = preferences.resolution ? onConflict(relation, columns, wishes) : ''
  return changeStatement(writer, relation, wishes, (node, returning) => {
    return `insert into ${tableName(relation)} as ${node.alias}${target} ${rows}${conflict}${returning}`
  })
}

function onConflict(relation: Relation, columns: Column[], { query, preferences }: Wishes): string {
  // The request's own conflict columns go before the primary key. If neither names a column, the
  // target is empty.
  const key = query.onConflict ? knownColumns(relation, query.onConflict) : null
  const names = (key?.map(({ name }) => name) ?? relation.primaryKey).map(quoteName).join(', ')
  const target = names && ` (${names})`
  // `do nothing` is valid without a target. It also covers a payload without columns, which has
  // nothing to update.
  if (preferences.resolution === 'ignore-duplicates' || columns.length === 0) {
    return ` on conflict${target} do nothing`
  }
  // `do update` requires a target; without one this stays a plain insert, and a duplicate raises
  // Postgres's own error.
  if (!target) return ''
  // `excluded` is the row that was offered for insertion, so the new values win over the stored
  // ones.
  const changes = columns.map(({ name }) => `${quoteName(name)} = excluded.${quoteName(name)}`)
  return ` on conflict${target} do update set ${changes.join(', ')}`
}

export function updateStatement(relation: Relation, payload: Payload, wishes: Wishes): Statement {
  if (payload.rows.length > 1) {
    throw refuse(400, { code: 'PGRST102', message: 'An update takes one object' })
  }
  const columns = knownColumns(relation, filledColumns(payload, wishes.query.columns))
  const writer = new SqlWriter(wishes.catalogue, wishes.maxRows)
  return changeStatement(writer, relation, wishes, (node, returning) => {
    const table = `${tableName(relation)} as ${node.alias}`
    const where = writer.ownConditions(node)
    // Nothing to set changes nothing, and SQL has no words for it.
    if (columns.length === 0) {
      // Stands in for the update: it gives no rows, but has all the columns that the reply may
      // read from `source`.
      return `select ${node.alias}.* from ${table}${clause('where', ['false', ...where])}`
    }
    const changes = columns.map(({ name }) => `${quoteName(name)} = v.${quoteName(name)}`).join(', ')
    // `-> 0` takes the object out of the payload's array, and `v` gives its values the types of
    // the columns.
    return `update ${table} set ${changes}
      from json_to_record(${writer.parameter(payload.json)}::json -> 0) as v (${definitions(columns)})
      ${clause('where', where)}${returning}`
  })
}

export function deleteStatement(relation: Relation, wishes: Wishes): Statement {
  const writer = new SqlWriter(wishes.catalogue, wishes.maxRows)
  return changeStatement(writer, relation, wishes, (node, returning) => {
    // Only the request's filters choose the rows to delete. An inner embed narrows the reply, not
    // the deletion.
    const where = clause('where', writer.ownConditions(node))
    return `delete from ${tableName(relation)} as ${node.alias}${where}${returning}`
  })
}

/**
 * Wraps a change and its reply into one statement. `write` receives the planned node, whose alias
 * its SQL must use, and the finished `returning` clause, and it runs last.
 */
function changeStatement(
  writer: SqlWriter,
  relation: Relation,
  wishes: Wishes,
  write: (node: PlannedNode, returning: string) => string,
): Statement {
  const node = planNodes(relation, wishes.query)
  // Must come before the columns are collected, since writing the reply is what notes them.
  const reply = selectChanged(writer, node, wishes)
  // Only what the reply reads is returned: whoever may write a row needn't be allowed to read all of it.
  const read = writer.columnsRead(node)
  // Put together before `write` runs: the filters written there note their columns in the same
  // set, and those would otherwise be returned as well.
  const columns = read.has('*')
    ? `${node.alias}.*`
    : [...read].map((name) => `${node.alias}.${quoteName(name)}`).join(', ')
  // If the reply reads no column, `returning 1` still yields a row for each change, which the
  // count needs.
  const change = write(node, ` returning ${columns || '1'}`)
  // Postgres carries out a change in `with` completely, even if the reply reads only part of it.
  // Embedded tables are read as they were before the statement.
  return { text: `with ${SOURCE} as (${change}) ${reply}`, parameters: writer.parameters }
}

/** Calls a procedure with named arguments from the object in `json`, or with that whole object. */
export function callStatement(
  procedure: Procedure,
  json: string,
  names: string[],
  wishes: Wishes,
): Statement {
  const writer = new SqlWriter(wishes.catalogue, wishes.maxRows)
  // Arguments that aren't named are left out of the call, so that Postgres fills in their
  // defaults.
  const args = procedure.args.filter(({ name }) => names.includes(name))
  const call = `"public".${quoteName(procedure.name)}`
  let from: string
  // A function, so that a call without arguments adds no parameter: Postgres can't tell the type
  // of one that the text never mentions.
  const body = () => `(${writer.parameter(json)}::json -> 0)`
  // A sole argument without a name can't be picked by key, so it takes the whole object.
  if (procedure.args.length === 1 && procedure.args[0]!.name === '') {
    from = `${call}(${body()}::${procedure.args[0]!.type})`
  } else if (args.length === 0) {
    from = `${call}()`
  } else {
    const passed = args.map(
      ({ name, variadic }) => `${variadic ? 'variadic ' : ''}${quoteName(name)} => a.${quoteName(name)}`,
    )
    // The record is a single row with typed columns, and `lateral` lets the call read them: `"n"
    // => a."n"`.
    from = `json_to_record(${body()}) as a (${definitions(args)}), lateral ${call}(${passed.join(', ')})`
  }

  // Only a result with a known relation's columns can be selected from, filtered and embedded like
  // a table.
  if (!procedure.row) return callForValues(writer, procedure, from, wishes)
  const node = planNodes(procedure.row, wishes.query)
  // A procedure that returns one row answers with an object, even if the request didn't ask for a
  // single one.
  const format = { ...wishes.format, single: wishes.format.single || !procedure.many }
  const page = selectPage(writer, node, SOURCE, { ...wishes, format })
  return { text: `with ${SOURCE} as (select f.* from ${from} as f) ${page}`, parameters: writer.parameters }
}

/** Values have no columns: a filter or an order meets an unknown one. */
function callForValues(writer: SqlWriter, procedure: Procedure, from: string, wishes: Wishes): Statement {
  // The select list is emptied because there are no columns or links to plan. Filters meant for an
  // embed are then refused by `planNodes`.
  const node = planNodes({ ...NO_COLUMNS, name: procedure.name }, { ...wishes.query, select: [] })
  const rest = `${clause('where', writer.ownConditions(node))}${writer.order(node)}${writer.range(node)}`
  // A row of a type that isn't in the exposed schema has columns that nobody can name here.
  const value =
    procedure.returns === 'row' ? `row_to_json(f.*) as v from ${from} as f` : `f.v from ${from} as f (v)`
  // Without any rows a procedure of many gives `[]`, one of a single value gives null.
  const list = procedure.many ? `coalesce(json_agg(r.v), '[]')::text` : `(json_agg(r.v) -> 0)::text`
  // The body is left out, but the call still runs, because the counts read `source`.
  const body = procedure.returns === 'nothing' || !wishes.withBody ? 'null' : list
  // `total` counts the values before limit and offset, `rows` those after, whether or not a count
  // was requested.
  return {
    text: `with ${SOURCE} as (select ${value})
      select ${body} as body, count(*)::int as rows, (select count(*) from ${SOURCE})::int as total
      from (select v from ${SOURCE}${rest}) as r`,
    parameters: writer.parameters,
  }
}

/**
 * Shared by all calls through a shallow copy, so its map and lists must stay empty.
 */
const NO_COLUMNS = { id: '', isView: true, columns: new Map(), primaryKey: [], links: [] }

function tableName(relation: Relation): string {
  return `"public".${quoteName(relation.name)}`
}

/**
 * Column definitions for a JSON record, such as `"id" int4, "name" text`. The type goes in as it
 * stands, since quoting would turn it into a plain name.
 */
function definitions(columns: { name: string; type: string }[]): string {
  return columns.map(({ name, type }) => `${quoteName(name)} ${type}`).join(', ')
}

/**
 * Brings its own leading space and vanishes without conditions, so callers can append it directly.
 */
function clause(word: string, conditions: string[]): string {
  return conditions.length > 0 ? ` ${word} ${conditions.join(' and ')}` : ''
}

/**
 * Keeps the order of the names and stops at the first unknown one. The columns come from the
 * catalogue, as `quoteName` expects.
 */
function knownColumns(relation: Relation, names: string[]): Column[] {
  return names.map((name) => {
    const column = relation.columns.get(name)
    if (column) return column
    throw new UnknownName(400, {
      code: 'PGRST204',
      message: `Could not find the '${name}' column of '${relation.name}' in the schema cache`,
    })
  })
}
