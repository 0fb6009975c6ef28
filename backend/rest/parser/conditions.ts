/*
 * Turns the text of filters into conditions: one comparison for a path that is already known, or a
 * tree of and/or groups whose comparisons each name their own path. Both ways read the operator
 * first and then the value, because the operator decides what form the value takes. They differ in
 * where a plain value ends: a lone filter takes the rest of the text, a comparison in a group
 * stops at a comma or a closing parenthesis. What doesn't fit throws through the cursor.
 */
import { type ColumnPath, readColumnPath } from './columnPath'
import { Cursor, MAX_DEPTH } from './cursor'

export type Condition = Comparison | { kind: 'and' | 'or'; negated: boolean; parts: Condition[] }

export interface Comparison {
  kind: 'compare'
  path: ColumnPath
  negated: boolean
  operator: Operator
  /** `eq(any).{1,2}`: the value is a list, of which one or all must match. */
  quantifier?: 'any' | 'all'
  /** The language of a text search. */
  language?: string
  value: string | string[]
}

const QUANTIFIED = ['eq', 'like', 'ilike', 'gt', 'gte', 'lt', 'lte', 'match', 'imatch'] as const
const SEARCHES = ['fts', 'plfts', 'phfts', 'wfts'] as const
const OTHERS = ['neq', 'is', 'in', 'isdistinct', 'cs', 'cd', 'ov', 'sl', 'sr', 'nxl', 'nxr', 'adj'] as const
export type Operator = (typeof QUANTIFIED | typeof SEARCHES | typeof OTHERS)[number]
const OPERATORS: readonly string[] = [...QUANTIFIED, ...SEARCHES, ...OTHERS]

/**
 * The groups are the negation, the operator and the option: `not.eq(any).{1,2}` gives `not.`, `eq`
 * and `any`, and leaves `{1,2}` to be read as the value.
 */
const OPERATION = /(not\.)?([a-z]+)(?:\(([^()]*)\))?\./y
const TRUTHS = ['null', 'not_null', 'true', 'false', 'unknown']

/** Whether a parameter of a procedure called by GET is a filter on its rows rather than an argument. */
export function looksLikeFilter(value: string): boolean {
  // The pattern is shared and sticky, so an earlier match leaves its end position behind; without
  // the reset the search would start in the middle of this value.
  OPERATION.lastIndex = 0
  return OPERATORS.includes(OPERATION.exec(value)?.[2] ?? '')
}

/** `price=gte.10` */
export function parseFilter(path: ColumnPath, text: string): Comparison {
  const cursor = new Cursor(text, 'filter')
  const comparison = readOperation(cursor, path)
  comparison.value = readValue(cursor, comparison, () => cursor.match(/.*/sy)![0])
  cursor.end()
  return comparison
}

/** `or=(price.gte.10,and(name.eq.x,stock.is.null))` */
export function parseLogic(kind: 'and' | 'or', negated: boolean, text: string): Condition {
  const cursor = new Cursor(text, 'logic tree')
  const condition = readGroup(cursor, kind, negated, 0)
  cursor.end()
  return condition
}

function readGroup(cursor: Cursor, kind: 'and' | 'or', negated: boolean, depth: number): Condition {
  if (depth > MAX_DEPTH) cursor.fail(`at most ${MAX_DEPTH} levels`)
  const parts: Condition[] = []
  cursor.expect('(')
  do {
    cursor.match(/\s+/y)
    // The lookahead keeps a column named `and` or `or` usable: `or.eq.1` has no parenthesis after
    // the word and is read as a comparison.
    const group = cursor.match(/(not\.)?(and|or)(?=\()/y)
    parts.push(
      group
        ? readGroup(cursor, group[2] as 'and' | 'or', group[1] !== undefined, depth + 1)
        : readComparison(cursor),
    )
  } while (cursor.take(','))
  cursor.expect(')')
  return { kind, negated, parts }
}

function readComparison(cursor: Cursor): Comparison {
  const path = readColumnPath(cursor)
  cursor.expect('.')
  const comparison = readOperation(cursor, path)
  // The order matters: quotes and braces may hold commas, as in `id.eq(any).{1,2}`, which the
  // plain pattern would cut off at `{1`.
  comparison.value = readValue(
    cursor,
    comparison,
    () => cursor.quotedItem() ?? cursor.braces() ?? cursor.match(/[^,)]*/y)![0],
  )
  return comparison
}

function readOperation(cursor: Cursor, path: ColumnPath): Comparison {
  const start = cursor.match(OPERATION)
  const operator = (start?.[2] ?? '') as Operator
  const option = start?.[3]
  if (!start || !OPERATORS.includes(operator))
    return cursor.fail('an operator (eq, gt, not, ...) and a value')
  const comparison: Comparison = {
    kind: 'compare',
    path,
    negated: start[1] !== undefined,
    operator,
    value: '',
  }
  if (option === undefined) return comparison
  if ((SEARCHES as readonly string[]).includes(operator)) return { ...comparison, language: option }
  if ((QUANTIFIED as readonly string[]).includes(operator) && (option === 'any' || option === 'all')) {
    return { ...comparison, quantifier: option }
  }
  return cursor.fail(`no "(${option})" after ${operator}`)
}

function readValue(cursor: Cursor, { operator }: Comparison, readText: () => string): string | string[] {
  if (operator === 'in') return readList(cursor)
  const text = readText()
  // The check ignores case, but the text is returned as it was sent: `is.NULL` yields `NULL`.
  if (operator === 'is' && !TRUTHS.includes(text.toLowerCase())) cursor.fail(`one of ${TRUTHS.join(', ')}`)
  return text
}

function readList(cursor: Cursor): string[] {
  const values: string[] = []
  cursor.expect('(')
  // Without this exit `()` would give a list of one empty string, since the pattern below also
  // matches nothing; `(a,)` does give `a` and an empty string.
  if (cursor.take(')')) return values
  do values.push(cursor.quotedItem() ?? cursor.match(/[^,)]*/y)![0])
  while (cursor.take(','))
  cursor.expect(')')
  return values
}
