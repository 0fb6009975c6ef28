import { refuse } from '../errors'

/** Rows or arguments that a request sends. */
export interface Payload {
  /**
   * The text as it came, as a list: Postgres reads the values itself, so that long numbers keep all their
   * digits.
   */
  json: string
  rows: Record<string, unknown>[]
}

/** Postgres reads JSON by recursion; see `MAX_DEPTH`. Real documents stay far below. */
const MAX_JSON_DEPTH = 500

export function parsePayload(text: string): Payload {
  const value = parseJson(text)
  const rows = Array.isArray(value) ? value : [value]
  if (!rows.every((row) => typeof row === 'object' && row !== null && !Array.isArray(row))) {
    throw badBody('The body must be an object or a list of objects')
  }
  return { json: Array.isArray(value) ? text : `[${text}]`, rows }
}

export function parseJson(text: string): unknown {
  if (depthOf(text) > MAX_JSON_DEPTH) throw badBody(`JSON nests more than ${MAX_JSON_DEPTH} levels`)
  try {
    return JSON.parse(text)
  } catch {
    throw badBody('Empty or invalid json')
  }
}

function badBody(message: string) {
  return refuse(400, { code: 'PGRST102', message })
}

function depthOf(text: string): number {
  let depth = 0
  let deepest = 0
  let quoted = false
  // A loop, because a pattern runs out of stack on a text of some million escapes.
  for (let at = 0; at < text.length; at++) {
    const char = text[at]
    if (quoted && char === '\\') at++
    else if (char === '"') quoted = !quoted
    else if (quoted) continue
    else if (char === '{' || char === '[') deepest = Math.max(deepest, ++depth)
    else if (char === '}' || char === ']') depth--
  }
  return deepest
}

/** The columns that the rows fill: as the request lists them, else as the first row names them. */
export function filledColumns({ rows }: Payload, listed: string[] | undefined): string[] {
  if (listed) return [...new Set(listed)]
  const columns = Object.keys(rows[0] ?? {})
  const same = rows.every((row) => {
    const keys = Object.keys(row)
    return keys.length === columns.length && columns.every((column) => Object.hasOwn(row, column))
  })
  if (!same) throw badBody('All object keys must match')
  return columns
}
