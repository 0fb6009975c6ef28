import { HttpError, isBrokenOff } from '../context'
import { isDatabaseError } from '../db/database'
import type { Caller } from '../identity'

export interface Refusal {
  code: string
  message: string
  details?: unknown
  hint?: string | null
}

/** The four fields are always there: clients read `details` and `hint` without asking whether they exist. */
export function refuse(status: number, { code, message, details = null, hint = null }: Refusal): HttpError {
  return new HttpError(status, { code, details, hint, message })
}

export function unreadable(message: string, details: string): HttpError {
  return refuse(400, { code: 'PGRST100', message, details })
}

/**
 * Something that the catalogue doesn't know. The schema may have changed since the catalogue was read, so
 * whoever catches this looks again before it answers.
 */
export class UnknownName extends HttpError {
  constructor(status: number, refusal: Refusal) {
    super(status, refuse(status, refusal).body)
  }
}

export function unknownColumn(relation: string, column: string, known: Iterable<string>): UnknownName {
  const near = closest(column, known)
  return new UnknownName(400, {
    code: '42703',
    message: `column ${relation}.${column} does not exist`,
    hint: near && `Perhaps you meant to reference the column "${relation}.${near}".`,
  })
}

const STATUS_BY_CODE: Record<string, number> = {
  '23503': 409,
  '23505': 409,
  '25006': 405,
  '42883': 404,
  '42P01': 404,
  '42P17': 500,
  '53400': 500,
  P0001: 400,
}
const STATUS_BY_CLASS: Record<string, number> = {
  '08': 503,
  '09': 500,
  '0L': 403,
  '0P': 403,
  '25': 500,
  '28': 403,
  '2D': 500,
  '38': 500,
  '39': 500,
  '3B': 500,
  '40': 500,
  '53': 503,
  '54': 500,
  '55': 500,
  '57': 500,
  '58': 500,
  F0: 500,
  HV: 500,
  P0: 500,
  XX: 500,
}

export function databaseStatus(code: string, caller: Caller): number {
  if (code === '42501') return caller.role === 'anon' ? 401 : 403
  // A function picks its own status with `raise sqlstate 'PT402'`.
  const chosen = /^PT([2-5]\d\d)$/.exec(code)
  if (chosen) return Number(chosen[1])
  return STATUS_BY_CODE[code] ?? STATUS_BY_CLASS[code.slice(0, 2)] ?? 400
}

/** Turns whatever went wrong into a refusal; what is no refusal is our own fault and goes to the log. */
export function asHttpError(error: unknown, caller: Caller): HttpError {
  if (error instanceof HttpError) return error
  if (isDatabaseError(error) && /^[0-9A-Z]{5}$/.test(error.code)) {
    return refuse(databaseStatus(error.code, caller), {
      code: error.code,
      message: error.message,
      details: error.detail,
      hint: error.hint,
    })
  }
  if (isBrokenOff(error)) return refuse(400, { code: 'PGRST102', message: 'The body ended early' })
  console.error('A table request failed:', error)
  return refuse(500, { code: 'PGRST000', message: 'The server could not answer this request' })
}

/** The known name that a mistyped one most likely meant. */
export function closest(name: string, known: Iterable<string>): string | null {
  let best: string | null = null
  let least = Math.ceil(name.length / 3) + 1
  for (const candidate of known) {
    const distance = editDistance(name, candidate, least)
    if (distance < least) {
      best = candidate
      least = distance
    }
  }
  return best
}

function editDistance(a: string, b: string, limit: number): number {
  if (Math.abs(a.length - b.length) >= limit) return limit
  let row = Array.from({ length: b.length + 1 }, (_, index) => index)
  for (let i = 1; i <= a.length; i++) {
    const next = [i]
    for (let j = 1; j <= b.length; j++) {
      const change = row[j - 1]! + (a[i - 1] === b[j - 1] ? 0 : 1)
      next.push(Math.min(change, row[j]! + 1, next[j - 1]! + 1))
    }
    row = next
  }
  return row[b.length]!
}
