/*
 * Turns the filter text of a subscription into conditions and tests rows against them. Reading
 * splits the text at its commas, checks each part's column and operator, and has Postgres cast
 * every value to the column's type and return it as JSON. Matching then needs no database: it
 * compares those values with the row's own, and all conditions must hold.
 */
import type { Sql } from '../db/database'
import type { Column } from './tables'

type Scalar = string | number | boolean

/** One condition of a subscription, its values in the form in which the column's values arrive. */
export interface Condition {
  column: string
  operator: keyof typeof OPERATORS
  values: Scalar[]
}

const OPERATORS = {
  eq: (value: Scalar, [wanted]: Scalar[]) => value === wanted,
  neq: (value: Scalar, [unwanted]: Scalar[]) => value !== unwanted,
  gt: (value: Scalar, [limit]: Scalar[]) => value > limit!,
  gte: (value: Scalar, [limit]: Scalar[]) => value >= limit!,
  lt: (value: Scalar, [limit]: Scalar[]) => value < limit!,
  lte: (value: Scalar, [limit]: Scalar[]) => value <= limit!,
  in: (value: Scalar, wanted: Scalar[]) => wanted.includes(value),
}

export function matches(conditions: Condition[], row: Record<string, unknown> | null): boolean {
  return (
    row !== null &&
    conditions.every(({ column, operator, values }) => {
      const value = row[column] as Scalar | null | undefined
      // A null value meets no condition, not even neq, just as in SQL.
      return value !== null && value !== undefined && OPERATORS[operator](value, values)
    })
  )
}

const QUOTED = String.raw`"(?:\\.|[^"\\])*"`
/**
 * Commas inside quotes or brackets don't split: "branch_id=eq.7,status=in.(open,held)" gives two
 * parts, not three.
 */
const CONDITIONS = new RegExp(String.raw`(?:${QUOTED}|\((?:${QUOTED}|[^)"])*\)|[^,])+`, 'g')
const LISTED = new RegExp(`${QUOTED}|[^,]+`, 'g')
/**
 * The dot after the operator makes "gte.5" read as gte, though gt is tried first.
 */
const CONDITION = new RegExp(`^(.+?)=(${Object.keys(OPERATORS).join('|')})\\.(.*)$`, 's')

const unquote = (text: string) => (/^".*"$/s.test(text) ? text.slice(1, -1).replace(/\\(.)/gs, '$1') : text)

/** Reads a filter such as `branch_id=eq.7,status=in.(open,held)`; throws for a column or value that can't be. */
export async function readFilter(sql: Sql, filter: string, columns: Column[]): Promise<Condition[]> {
  const conditions: Condition[] = []
  for (const text of filter.match(CONDITIONS) ?? []) {
    const [, name, operator, value = ''] = CONDITION.exec(text) ?? []
    const column = columns.find((candidate) => candidate.name === name)
    if (!operator) throw new Error(`The filter "${text}" has no known operator`)
    if (!column) throw new Error(`The filter "${text}" names no column of the table`)
    // For in, the list (held,"a,b") loses its brackets and gives two texts, held and "a,b"; the
    // quotes go later, in unquote.
    const texts = operator === 'in' ? (value.replace(/^\(|\)$/g, '').match(LISTED) ?? []) : [value]
    const values: Scalar[] = []
    for (const each of texts) {
      // Postgres brings both sides of the comparison into one form: 1.50 and 1.5, a date and its short writing.
      const { rows } = await sql.query<{ value: Scalar }>(
        `select to_jsonb($1::text::${column.sqlType}) as value`,
        [unquote(each)],
      )
      values.push(rows[0]!.value)
    }
    conditions.push({ column: column.name, operator: operator as Condition['operator'], values })
  }
  return conditions
}
