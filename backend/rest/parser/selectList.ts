/*
 * Turns the text of a `select` parameter into a tree of columns and embedded relations.
 * `parseSelect` owns the one cursor; `readItems` and `readItem` call each other on it, and the
 * depth grows by one with each bracketed list. A name can't be classified when it is read: what
 * follows decides whether it was an alias, a relation or a column.
 */
import { refuse } from '../errors'
import { type ColumnPath, readColumnPath } from './columnPath'
import { Cursor, MAX_DEPTH } from './cursor'

export type SelectItem =
  { kind: 'all' } | { kind: 'column'; path: ColumnPath; alias?: string; cast?: string } | EmbedItem

/** Rows of another relation: `alias:target!hint!inner(items)`, or `...target(items)` to lift its columns. */
export interface EmbedItem {
  kind: 'embed'
  target: string
  alias?: string
  hint?: string
  inner: boolean
  spread: boolean
  items: SelectItem[]
}

export function parseSelect(text: string): SelectItem[] {
  const cursor = new Cursor(text, 'select parameter')
  const items = readItems(cursor, 0)
  cursor.end()
  return items
}

function readItems(cursor: Cursor, depth: number): SelectItem[] {
  if (depth > MAX_DEPTH) cursor.fail(`at most ${MAX_DEPTH} levels`)
  const items: SelectItem[] = []
  // An empty list is allowed, both as the whole text and between brackets: `sale_items()` embeds
  // without choosing a column.
  if (cursor.done || cursor.sees(')')) return items
  do items.push(readItem(cursor, depth))
  while (cursor.take(','))
  return items
}

function readItem(cursor: Cursor, depth: number): SelectItem {
  if (cursor.take('*')) return { kind: 'all' }
  const spread = cursor.take('...')
  let name = cursor.name()
  let alias: string | undefined
  // A cast begins with the same sign as an alias, so `::` is ruled out first. `price::text` keeps
  // `price` as its name; `whole:price::int` makes `whole` the alias and leaves `::int` for the
  // cast below.
  if (!cursor.sees('::') && cursor.take(':')) {
    alias = name
    name = cursor.name()
  }
  const embed: EmbedItem = { kind: 'embed', target: name, alias, inner: false, spread, items: [] }
  while (cursor.take('!')) {
    const word = cursor.name()
    if (word === 'inner') embed.inner = true
    else if (word !== 'left') embed.hint = word
  }
  if (cursor.take('(')) {
    embed.items = readItems(cursor, depth + 1)
    cursor.expect(')')
    return embed
  }
  if (spread || embed.inner || embed.hint !== undefined) cursor.fail('"("')

  const path = readColumnPath(cursor, name)
  if (cursor.match(/\.(?:avg|count|max|min|sum)\(\)/y)) {
    // The hosted service refuses them as well unless its owner allows them.
    throw refuse(400, { code: 'PGRST123', message: 'Use of aggregate functions is not allowed' })
  }
  const cast = cursor.take('::') ? cursor.match(/[\w ]+(?:\[\])?/y)?.[0].trim() : undefined
  return { kind: 'column', path, alias, cast }
}
