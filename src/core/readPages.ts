import type { PostgrestError } from '@supabase/supabase-js'
import { ROWS_PER_REPLY } from '@/shared/rowsPerReply'

/** Ids travel in the address: 200 of them take 7.5 kB, which every server on the way accepts. */
export const IDS_PER_REQUEST = 200

interface Reply<Row> {
  data: Row[] | null
  error: PostgrestError | null
}

/**
 * Reads everything a query finds. `page` must order by something unique, or rows that arrive meanwhile push
 * others over a page's edge: `(from, to) => client.from('sales').select('id').order('id').range(from, to)`.
 * Throws when any page fails: half a list must never pass for the whole.
 */
export async function readAllPages<Row>(
  page: (from: number, to: number) => PromiseLike<Reply<Row>>,
): Promise<Row[]> {
  const rows: Row[] = []
  for (;;) {
    const { data, error } = await page(rows.length, rows.length + ROWS_PER_REPLY - 1)
    if (error) throw error
    rows.push(...(data ?? []))
    if (!data || data.length < ROWS_PER_REPLY) return rows
  }
}

/** Reads the rows that belong to a long list of ids, in chunks and each chunk to its end. */
export async function readByIds<Row>(
  ids: readonly string[],
  page: (ids: string[], from: number, to: number) => PromiseLike<Reply<Row>>,
): Promise<Row[]> {
  const unique = [...new Set(ids)]
  const rows: Row[] = []
  for (let start = 0; start < unique.length; start += IDS_PER_REQUEST) {
    const chunk = unique.slice(start, start + IDS_PER_REQUEST)
    rows.push(...(await readAllPages((from, to) => page(chunk, from, to))))
  }
  return rows
}
