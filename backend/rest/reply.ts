/*
 * Judges the answer of a statement and turns it into the HTTP response. `checkAnswer` comes first
 * and throws while the changes can still be undone; `toResponse` runs afterwards and derives
 * headers, status and body from the same row counts. Both also need the parsed request, since the
 * same counts mean different things for a read, a change and a call.
 */
import { refuse } from './errors'
import type { RestRequest } from './parser/request'
import type { Prepared } from './prepare'
import type { Answer } from './writer/statements'

/** Refusals that need the answer. They are thrown inside the transaction, so that nothing stays changed. */
export function checkAnswer(request: RestRequest, { answersRows }: Prepared, { rows, total }: Answer): void {
  const { format, preferences, query } = request
  if (answersRows && format.single && rows !== 1) {
    throw refuse(406, {
      code: 'PGRST116',
      message: 'Cannot coerce the result to a single JSON object',
      details: `The result contains ${rows} rows`,
    })
  }
  const changes = request.isCall || request.method === 'PATCH' || request.method === 'DELETE'
  if (changes && preferences.maxAffected !== undefined && rows > preferences.maxAffected) {
    throw refuse(400, {
      code: 'PGRST124',
      message: 'Query result exceeds max-affected preference constraint',
      details: `The query affects ${rows} rows`,
    })
  }
  const isRead = request.method === 'GET' || request.method === 'HEAD'
  // An offset equal to the total passes as an empty page; one beyond it is refused.
  if (isRead && preferences.count && total !== null && query.scope.offset > total) {
    throw refuse(416, {
      code: 'PGRST103',
      message: 'Requested range not satisfiable',
      details: `An offset of ${query.scope.offset} was requested, but there are only ${total} rows.`,
    })
  }
}

export function toResponse(request: RestRequest, answer: Answer): Response {
  const { format, preferences, query } = request
  const { rows } = answer
  const keysOnly = request.method === 'POST' && !request.isCall && preferences.returns === 'headers-only'
  // With `keysOnly` the answer's body holds the new row's key, which goes into `Location` and
  // isn't sent.
  const body = keysOnly ? null : answer.body
  const isRead = request.isCall || request.method === 'GET' || request.method === 'HEAD'
  const total = preferences.count ? (isRead ? answer.total : rows) : null
  const first = isRead ? query.scope.offset : 0
  // Two rows from offset 2 out of 4 read `2-3/4`; without a total the last part is `*`.
  const range = rows > 0 && request.method !== 'POST' ? `${first}-${first + rows - 1}` : '*'
  const headers: Record<string, string> = { 'Content-Range': `${range}/${total ?? '*'}` }
  if (preferences.applied.length > 0) headers['Preference-Applied'] = preferences.applied.join(', ')
  if (keysOnly && rows === 1) headers.Location = locationOf(request.target, answer.body)
  if (body !== null) headers['Content-Type'] = `${format.type}; charset=utf-8`

  let status = 200
  if (isRead) {
    // Without a count `total` is null, so a page can't be told from the whole and isn't marked as
    // partial.
    if (total !== null && rows < total) status = 206
    else if (body === null && request.method === 'POST') status = 204
  } else if (request.method === 'POST') status = 201
  else if (body === null) status = 204
  return new Response(body, { status, headers })
}

function locationOf(table: string, keys: string | null): string {
  const [row] = JSON.parse(keys ?? '[]') as Record<string, unknown>[]
  // A row of `products` with `id` 5 becomes `/products?id=eq.5`; a key of two columns gives two
  // filters.
  const filters = Object.entries(row ?? {}).map(([column, value]) => [column, `eq.${value}`])
  return `/${encodeURIComponent(table)}?${new URLSearchParams(filters)}`
}
