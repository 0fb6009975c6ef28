/*
 * Sorts the parameters of a query string into a `Query`. Arguments of a procedure are set aside as
 * raw pairs, a few words fill fields of the query itself, and all other keys narrow a tree of
 * scopes that mirrors the embedded relations. A dotted key walks down that tree from the root and
 * creates the scopes that it passes, so parameters for the same relation meet in one scope
 * whatever their order. Repeated filters add up, while a repeated `select`, `order`, `limit` or
 * `offset` replaces the earlier one.
 */
import { refuse, unreadable } from '../errors'
import { type ColumnPath, readColumnPath } from './columnPath'
import { type Condition, parseFilter, parseLogic } from './conditions'
import { Cursor } from './cursor'
import { parseSelect, type SelectItem } from './selectList'

export interface OrderTerm {
  path: ColumnPath
  /** Set when the column belongs to an embedded row: `order=category(name)`. */
  embed?: string
  descending: boolean
  nulls?: 'first' | 'last'
}

/** What narrows and orders the rows of one relation, and below it those of its embedded relations. */
export interface Scope {
  conditions: Condition[]
  order: OrderTerm[]
  limit?: number
  offset: number
  embeds: Map<string, Scope>
}

export interface Query {
  select: SelectItem[]
  scope: Scope
  /** Columns that the body's rows fill, where the request names them. */
  columns?: string[]
  onConflict?: string[]
  /** What isn't part of the dialect: the arguments of a procedure called by GET. */
  args: [string, string][]
}

/** `isArgument` tells the arguments of a procedure from filters. */
export function parseQuery(
  params: URLSearchParams,
  isArgument: (name: string, value: string) => boolean = () => false,
): Query {
  const query: Query = { select: [{ kind: 'all' }], scope: emptyScope(), args: [] }
  for (const [key, value] of params) {
    // Asked before the words below, so that a procedure's argument named `columns` isn't taken for
    // a list of columns.
    if (isArgument(key, value)) query.args.push([key, value])
    else if (key === 'select') query.select = parseSelect(value)
    else if (key === 'columns') query.columns = parseNames(key, value)
    else if (key === 'on_conflict') query.onConflict = parseNames(key, value)
    else narrow(query.scope, key, value)
  }
  return query
}

function emptyScope(): Scope {
  return { conditions: [], order: [], offset: 0, embeds: new Map() }
}

/** The key is a word of the dialect or a column, each with the embedded relations before it: `items.order`. */
function narrow(root: Scope, key: string, value: string): void {
  // With `items.not.or`, `items` opens a scope and becomes the place to narrow, `not` is the next
  // name, and `or` behind it pushes a negated group into the scope of `items`. A key that ends in
  // `.and` or `.or` without `not` just takes that word as its last name.
  const cursor = new Cursor(key, 'filter')
  let scope = root
  let name = cursor.name()
  while (cursor.take('.')) {
    // The `$` keeps longer words whole: without it `items.order` would be read as `or`.
    const rest = cursor.match(/(and|or)$/y)
    if (name === 'not' && rest) {
      scope.conditions.push(parseLogic(rest[1] as 'and' | 'or', true, value))
      return
    }
    // An existing scope is reused, or `items.limit` would discard what `items.order` had set.
    const below = scope.embeds.get(name) ?? emptyScope()
    scope.embeds.set(name, below)
    scope = below
    name = rest?.[0] ?? cursor.name()
  }
  if (!cursor.done) scope.conditions.push(parseFilter(readWholePath(cursor, name), value))
  else if (name === 'and' || name === 'or') scope.conditions.push(parseLogic(name, false, value))
  else if (name === 'order') scope.order = parseOrder(value)
  else if (name === 'limit') scope.limit = parseCount(name, value)
  else if (name === 'offset') scope.offset = parseCount(name, value)
  else scope.conditions.push(parseFilter({ column: name, steps: [], asText: false }, value))
}

function readWholePath(cursor: Cursor, column: string): ColumnPath {
  // Reading a path stops quietly at the first character that continues no arrow, so the call to
  // `end` is what rejects leftovers in the key.
  const path = readColumnPath(cursor, column)
  cursor.end()
  return path
}

function parseOrder(text: string): OrderTerm[] {
  const cursor = new Cursor(text, 'order')
  const terms: OrderTerm[] = []
  if (cursor.done) return terms
  do {
    const name = cursor.name()
    const term: OrderTerm = { path: { column: name, steps: [], asText: false }, descending: false }
    // The name just read is a relation if a parenthesis follows, else the column where the path
    // begins.
    if (cursor.take('(')) {
      term.embed = name
      term.path = readColumnPath(cursor)
      cursor.expect(')')
    } else {
      term.path = readColumnPath(cursor, name)
    }
    // The direction may be followed by the place of nulls, hence the dot in the lookahead:
    // `price.desc.nullslast` matches in two steps. Both parts are optional, and without a
    // direction the order is ascending.
    const direction = cursor.match(/\.(asc|desc)(?=$|[,.])/y)
    term.descending = direction?.[1] === 'desc'
    const nulls = cursor.match(/\.nulls(first|last)(?=$|,)/y)
    if (nulls) term.nulls = nulls[1] as 'first' | 'last'
    terms.push(term)
  } while (cursor.take(','))
  cursor.end()
  return terms
}

function parseCount(name: string, value: string): number {
  // Fifteen digits stay below 2^53, so `Number` keeps them exact. The minus sign is let through so
  // that `-1` gets the 416 below instead of a parse error.
  if (!/^-?\d{1,15}$/.test(value)) {
    throw unreadable(
      `"failed to parse ${name} parameter (${value.slice(0, 200)})"`,
      'expecting a whole number',
    )
  }
  const count = Number(value)
  if (count < 0) {
    throw refuse(416, {
      code: 'PGRST103',
      message: 'Requested range not satisfiable',
      details: `${name === 'limit' ? 'Limit' : 'Offset'} should be greater than or equal to zero`,
    })
  }
  return count
}

function parseNames(name: string, text: string): string[] {
  const cursor = new Cursor(text, `${name} parameter`)
  const names: string[] = []
  // An empty value gives an empty list, whereas a missing parameter leaves the field undefined.
  if (cursor.done) return names
  do names.push(cursor.name())
  while (cursor.take(','))
  cursor.end()
  return names
}
