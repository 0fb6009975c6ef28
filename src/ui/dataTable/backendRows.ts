import { numbersLike } from '@/shared/phone'
import { ROWS_PER_REPLY } from '@/shared/rowsPerReply'
import type { TableRow } from '@/ui/dataTable/columns'
import { type ChosenFilter, momentsOf } from '@/ui/dataTable/filters'
import type { Sort } from '@/ui/dataTable/tableView'

type Reply<Row> = { data: Row[] | null; error: Error | null; count?: number | null }

/**
 * Makes the query for a list, without order and end:
 * `() => backendClient.from('sales').select('id, order_number, created_at').eq('branch_id', branchId)`.
 */
export type RowSource<Row> = () => PromiseLike<Reply<Row>> & { or: unknown; filter: unknown }

/** What a source brings, for the types of its columns: `RowOf<ReturnType<typeof salesOf>>`. */
export type RowOf<Source extends RowSource<unknown>> = NonNullable<
  Awaited<ReturnType<Source>>['data']
>[number]

/** The client library's query as it is. Its declarations hide the address, and tie each filter to one table. */
interface Query<Row> extends PromiseLike<Reply<Row>> {
  url: URL
  method: string
  headers: Headers
  or: (filters: string) => Query<Row>
  filter: (column: string, operator: string, value: string) => Query<Row>
  order: (column: string, options: { ascending: boolean }) => Query<Row>
  limit: (rows: number) => Query<Row>
  abortSignal: (signal: AbortSignal) => Query<Row>
}

/** What the backend is asked for: which rows, and in which order. */
export type Wanted<Row> = {
  source: RowSource<Row>
  search: string
  /** Columns that hold text, and `suppliers.name` for those of a row that this one names. */
  searched: readonly string[]
  /** Those of them that hold phone numbers. */
  phones?: readonly string[]
  filters: readonly ChosenFilter<Row>[]
  sort: Sort
  /** Orders the rows of one value, such as those of one day: a column in which each has its own. Else their ids do. */
  within?: string
}

/**
 * Where the next rows begin: after a row, by its value and its place within that. Rows without a value come last in either direction,
 * in a query of their own: then each follows an index from end to end.
 */
export type Cursor = { after?: { value: unknown; place: unknown }; withoutValue: boolean }

const quoted = (value: unknown) => `"${String(value).replace(/["\\]/g, '\\$&')}"`

/** The backend reads `*` as any text, too; as any letter it still finds itself. */
const pattern = (search: string) =>
  `%${search
    .trim()
    .replace(/[\\%_]/g, '\\$&')
    .replaceAll('*', '_')}%`

/** A filter for `or`: the text is searched for as it stands, also where it holds signs that mean something there. */
export const contains = (column: string, text: string) => `${column}.ilike.${quoted(pattern(text))}`

/** Joined a second time, under a name of its own: the row that is shown would else be missing where another column matches. */
function hasRelated(query: Query<unknown>, name: string, column: string, search: string): string {
  const [table, text] = column.split('.') as [string, string]
  const { searchParams } = query.url
  searchParams.set('select', `${searchParams.get('select')},${name}:${table}()`)
  query.filter(`${name}.${text}`, 'ilike', pattern(search))
  return `${name}.not.is.null`
}

function narrowed<Row>({ source, search, searched, phones, filters }: Wanted<Row>): Query<Row> {
  const query = source() as unknown as Query<Row>
  if (search.trim() && searched.length > 0) {
    const textsFor = (column: string) => (phones?.includes(column) ? numbersLike(search) : [search])
    const ways = searched.flatMap((column, at) =>
      column.includes('.')
        ? hasRelated(query, `searched_${at}`, column, search)
        : textsFor(column).map((text) => contains(column, text)),
    )
    query.or(ways.join())
  }
  for (const { filter, values } of filters) {
    if (filter.kind === 'days') {
      const { from, before } = momentsOf(values)
      if (from) query.filter(filter.key, 'gte', from)
      if (before) query.filter(filter.key, 'lt', before)
    } else {
      const given = values.filter(Boolean)
      const ways = [
        given.length > 0 && `${filter.key}.in.(${given.map(quoted).join()})`,
        given.length < values.length && `${filter.key}.is.null`,
      ]
      query.or(ways.filter(Boolean).join())
    }
  }
  return query
}

/** Names the found rows for the query cache, the table first: what was written to it refreshes its lists by that. */
export function keyOf<Row>(wanted: Wanted<Row>): [table: string, list: string, found: string] {
  const list = (wanted.source() as unknown as Query<Row>).url
  return [list.pathname.split('/').at(-1)!, list.href, narrowed(wanted).url.href]
}

export async function readRows<Row extends TableRow>(
  wanted: Wanted<Row>,
  { after, withoutValue }: Cursor,
  limit: number,
  signal?: AbortSignal,
): Promise<{ rows: Row[]; next?: Cursor }> {
  const { key, direction } = wanted.sort
  const ascending = direction === 'asc'
  const beyond = ascending ? 'gt' : 'lt'
  const within = key === 'id' ? key : (wanted.within ?? 'id')
  const query = narrowed(wanted)
  if (key !== 'id') query.filter(key, withoutValue ? 'is' : 'not.is', 'null')
  if (after && (withoutValue || key === 'id')) query.filter(within, beyond, String(after.place))
  else if (after) {
    // The first filter lets the backend begin at the value; the second leaves out the rows that were read with it.
    query
      .filter(key, `${beyond}e`, String(after.value))
      .or(`${key}.${beyond}.${quoted(after.value)},${within}.${beyond}.${quoted(after.place)}`)
  }
  if (key !== 'id' && !withoutValue) query.order(key, { ascending })
  query.order(within, { ascending }).limit(limit)
  if (signal) query.abortSignal(signal)

  const { data, error } = await query
  if (error) throw error
  const rows = data ?? []
  const last = rows.at(-1) as Record<string, unknown> | undefined
  if (last && rows.length === limit) {
    return { rows, next: { after: { value: last[key], place: last[within] }, withoutValue } }
  }
  return { rows, next: withoutValue || key === 'id' ? undefined : { withoutValue: true } }
}

export async function countRows<Row>(wanted: Wanted<Row>, signal?: AbortSignal): Promise<number> {
  const query = narrowed(wanted)
  query.method = 'HEAD'
  query.headers.append('Prefer', 'count=exact')
  if (signal) query.abortSignal(signal)
  const { count, error } = await query
  if (error) throw error
  return count ?? 0
}

/** All that was found, in the order on the screen, or the first of it. Rows that move meanwhile come once. */
export async function readEveryRow<Row extends TableRow>(
  wanted: Wanted<Row>,
  onProgress: (rows: number) => void,
  signal?: AbortSignal,
  most = Number.POSITIVE_INFINITY,
): Promise<Row[]> {
  const found = new Map<string, Row>()
  let next: Cursor | undefined = { withoutValue: false }
  while (next && found.size < most) {
    const page: { rows: Row[]; next?: Cursor } = await readRows(wanted, next, ROWS_PER_REPLY, signal)
    for (const row of page.rows) found.set(row.id, row)
    onProgress(found.size)
    next = page.next
  }
  return [...found.values()].slice(0, most)
}
