/*
 * Reads an HTTP request into a `RestRequest`, or throws a refusal. The method and the schema are
 * checked first, then the query and the headers are parsed, and the body comes last, so a request
 * refused on the way never has its body read. No names are looked up here, which leaves the target
 * and the columns unchecked.
 */
import { refuse } from '../errors'
import { looksLikeFilter } from './conditions'
import { type Format, type Preferences, parseAccept, parsePreferences } from './preferences'
import { parseQuery, type Query } from './query'

/** A request, read as far as that goes without the catalogue. */
export interface RestRequest {
  method: 'GET' | 'HEAD' | 'POST' | 'PATCH' | 'DELETE'
  /** The table, view or procedure. */
  target: string
  isCall: boolean
  query: Query
  preferences: Preferences
  format: Format
  body: string
}

const TABLE_METHODS = ['GET', 'HEAD', 'POST', 'PATCH', 'DELETE']
const CALL_METHODS = ['GET', 'HEAD', 'POST']
/** Words that stay the dialect's own when a procedure is called by GET. */
const OWN_WORDS = /^(select|order|limit|offset|(not\.)?(and|or))$|\./

export async function readRequest(request: Request, target: string, isCall: boolean): Promise<RestRequest> {
  const { method, headers } = request
  if (!(isCall ? CALL_METHODS : TABLE_METHODS).includes(method)) {
    throw refuse(405, {
      code: isCall ? 'PGRST101' : 'PGRST117',
      message: isCall ? `Cannot use the ${method} method on RPC` : `Unsupported HTTP method: ${method}`,
    })
  }
  const isRead = method === 'GET' || method === 'HEAD'
  // Reads and writes name their schema in different headers; a missing header means `public`.
  const schema = headers.get(isRead ? 'accept-profile' : 'content-profile')
  if (schema !== null && schema !== 'public') {
    throw refuse(406, {
      code: 'PGRST106',
      message: `Invalid schema: ${schema}`,
      hint: 'Only the following schemas are exposed: public',
    })
  }
  const passesArguments = isCall && isRead
  // In a call by GET `id=5` is an argument, while `id=eq.5` is a filter because of its value and
  // `items.id=5` is none because of the dot in its name.
  const query = parseQuery(
    new URL(request.url).searchParams,
    (name, value) => passesArguments && !OWN_WORDS.test(name) && !looksLikeFilter(value),
  )
  // Must follow `parseQuery`, since it looks at the limit and offset found there.
  if (isRead) takeRange(query, headers.get('range'))
  return {
    method: method as RestRequest['method'],
    target,
    isCall,
    query,
    preferences: parsePreferences(headers.get('prefer')),
    format: parseAccept(headers.get('accept')),
    body: isRead ? '' : await request.text(),
  }
}

/** `Range: 0-24` says the same as limit and offset, which go before it. */
function takeRange({ scope }: Query, header: string | null): void {
  // A header of another form is ignored rather than refused. The end may be left open: `10-` sets
  // the offset to 10 and no limit.
  const range = /^(?:items=)?(\d{1,15})-(\d{0,15})$/.exec(header ?? '')
  if (!range || scope.limit !== undefined || scope.offset > 0) return
  const first = Number(range[1])
  const last = range[2] === '' ? Number.POSITIVE_INFINITY : Number(range[2])
  if (last < first) {
    throw refuse(416, {
      code: 'PGRST103',
      message: 'Requested range not satisfiable',
      details: 'The lower boundary must be lower than or equal to the upper boundary in the Range header.',
    })
  }
  scope.offset = first
  // Both ends are included, so `0-24` means 25 rows.
  if (Number.isFinite(last)) scope.limit = last - first + 1
}
