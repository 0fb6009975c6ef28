import { z } from 'zod'
import type { Sql } from '../../db/database'
import { Refusal } from '../runtime/define'
import { jsonRows } from '../sync-terminal-data/rows'
import type { Scope } from './action'

/** How a list is sorted, unless somebody asks for another order. */
export function highestFirst(key: string) {
  return z.object({ key: z.string(), direction: z.enum(['asc', 'desc']) }).default({ key, direction: 'desc' })
}

/** Which part of a list somebody looks at. Without any of it, the newest rows. */
export const pageFields = z.object({
  search: z.string().max(200).default(''),
  /** Its rows have one of the values, the empty one for none, or lie between two moments. */
  filters: z
    .array(
      z.object({
        key: z.string(),
        values: z.array(z.string()).optional(),
        from: z.iso.datetime({ offset: true }).optional(),
        before: z.iso.datetime({ offset: true }).optional(),
      }),
    )
    .max(20)
    .default([]),
  sort: highestFirst('created_at'),
  skip: z.number().int().min(0).default(0),
  limit: z.number().int().min(1).max(1000).default(200),
})

interface List {
  /** A query whose $1 is the company, followed by `params`. Its rows have an id. A list of all companies has `params` alone. */
  rows: string
  params?: readonly unknown[]
  /** A column with amounts that are added up, over all pages. */
  summed?: string
  /** What people may sort and filter by. None of them is ever missing. */
  columns: readonly string[]
  /** The condition for rows that are searched for, by where the text stands among the parameters. */
  search: (wanted: string) => string
}

/** Found anywhere in one of the columns. */
export const anywhereIn =
  (...columns: readonly string[]): List['search'] =>
  (wanted) =>
    columns.map((column) => `strpos(lower(${column}), ${wanted}) > 0`).join(' or ')

/** A phone number, in whichever form it stands there. A few digits out of a name or a code would find half of them. */
export const withNumber =
  (column: string): List['search'] =>
  (wanted) =>
    `${wanted} ~ '^[+0-9 ()-]{6,}$' and strpos(
    regexp_replace(${column}, '\\D', '', 'g'), regexp_replace(regexp_replace(${wanted}, '\\D', '', 'g'), '^(0|27)', '')) > 0`

export const anyOf =
  (...searches: readonly List['search'][]): List['search'] =>
  (wanted) =>
    searches.map((search) => search(wanted)).join(' or ')

/** A page of a list that grows without end, and how many rows there are in all. */
export async function readPage<Row extends { id: string }>(
  sql: Sql,
  company: Pick<Scope, 'customerId'> | null,
  { rows, params: more = [], columns, search: searchedBy, summed }: List,
  { search, filters, sort, skip, limit }: z.output<typeof pageFields>,
): Promise<{ rows: Row[]; total: number; sum: number }> {
  const params: unknown[] = [...(company ? [company.customerId] : []), ...more]
  const given = (value: unknown) => `$${params.push(value)}`
  const named = (key: string) => {
    if (columns.includes(key)) return `"${key}"`
    throw new Refusal(`This list has no column ${key}`, { code: 'INVALID' })
  }
  const conditions = filters.flatMap(({ key, values, from, before }) => [
    ...(values ? [`coalesce(${named(key)}::text, '') = any (${given(values)})`] : []),
    ...(from ? [`${named(key)} >= ${given(from)}`] : []),
    ...(before ? [`${named(key)} < ${given(before)}`] : []),
  ])
  if (search.trim()) conditions.push(`(${searchedBy(given(search.trim().toLowerCase()))})`)
  const found = `from (${rows}) as list ${conditions.length ? `where ${conditions.join(' and ')}` : ''}`
  const [counted] = await jsonRows<{ total: number; sum: number }>(
    sql,
    `select count(*) as total, ${summed ? `coalesce(sum("${summed}"), 0)` : 0} as sum ${found}`,
    params,
  )
  const page = await jsonRows<Row>(
    sql,
    `select * ${found} order by ${named(sort.key)} ${sort.direction}, id ${sort.direction}
     limit ${given(limit)} offset ${given(skip)}`,
    params,
  )
  return { rows: page, ...counted! }
}
