/*
 * Pins down how errors of many shapes become words, a cause, or the names of columns. The inputs
 * are plain objects, Error instances, bare strings and null, because the functions read fields
 * such as `code`, `status` and `reply` without asking for a class. Several rows hold only because
 * of the order in which the functions look: a number first, then the database's code, then
 * patterns in the text.
 */
import { describe, expect, it } from 'vitest'
import { causeOf, failureText, isCallerRefused, refusedColumns, toFriendlyError } from './failures'

/**
 * Shared by three tables below, each of which reads another part: the code and message give the
 * words, the code alone gives the cause "taken", and `details` gives the columns.
 */
const duplicate = {
  code: '23505',
  message: 'duplicate key value violates unique constraint "products_sku_key"',
  details: 'Key (customer_id, sku)=(0b6f, BUT-0114) already exists.',
}

describe('what an error says to people', () => {
  // Code 23505 stands here twice. The standard words replace a message only if its text also
  // matches the pattern for that cause, so the sentence about Rusks survives while the raw
  // constraint message doesn't. The number 1004 sits in `reply`, where the search for numbered
  // errors doesn't look.
  it.each<[unknown, string, string | undefined]>([
    [
      { code: 4001, message: 'x' },
      'Previous trading day still open',
      'Run cash-up and day-end before starting a new sale. (Code 4001)',
    ],
    ['ERR_6002 paper end', 'No paper in printer', 'Replace the till roll and reprint. (Code 6002)'],
    // A year or an order's number is no number of an error.
    ['Order 4032 was booked in 2025', 'Order 4032 was booked in 2025', undefined],
    [new TypeError('Failed to fetch'), 'Connection lost', 'Check your internet connection and retry.'],
    // A gateway's page, as the sign-in's client hands it on.
    [{ message: '{}' }, 'The server has a problem', 'Please try again in a minute.'],
    [duplicate, 'This record already exists', 'Use a different name, code or barcode.'],
    [
      { code: '23505', message: 'Barcode already assigned to "Rusks" (BAK-1).' },
      'Barcode already assigned to "Rusks" (BAK-1).',
      undefined,
    ],
    [
      { code: 'P0SKU', message: 'DUPLICATE_SKU: "A1" is already used by product "Rusks"' },
      '"A1" is already used by product "Rusks"',
      undefined,
    ],
    [
      { code: '42501', message: 'permission denied: only a manager changes this drawer' },
      'Only a manager changes this drawer',
      undefined,
    ],
    [
      { code: '42703', message: 'column products.colour does not exist' },
      'Something went wrong',
      'Try again. If it persists, contact support.',
    ],
    // The refusal of a server function names the real wait; the list of numbers doesn't know it.
    [
      { name: 'ServerFunctionError', message: 'Wait 30 seconds', kind: 'refused', reply: { code: '1004' } },
      'Wait 30 seconds',
      undefined,
    ],
    ['  ', 'Something went wrong', undefined],
    [null, 'Something went wrong', undefined],
  ])('%o', (error, message, description) => {
    // `toEqual` takes an undefined description and a missing one for the same, so rows without a
    // hint pass either way.
    expect(toFriendlyError(error)).toEqual({ message, description })
  })

  it('stands behind words of the page as one line', () => {
    // The title has no closing mark of its own, so a full stop is put between it and the hint.
    expect(failureText(new TypeError('Failed to fetch'))).toBe(
      'Connection lost. Check your internet connection and retry.',
    )
    // An empty message returns the caller's fallback before any words are looked up.
    expect(failureText(new Error(''), 'Upload failed')).toBe('Upload failed')
  })
})

// Both "rights" and "session" count as a refusal of the caller. A status may come as a number or
// as text, and `RLS` has to stand as a word of its own, which it doesn't in "urls".
it.each([
  [{ code: '42501' }, true],
  [{ code: 'PGRST301', message: 'x' }, true],
  [{ status: 403 }, true],
  [{ statusCode: '401' }, true],
  [new Error('new row violates row-level security policy'), true],
  [new Error('RLS refused it'), true],
  // A network failure that names addresses is none of ours: taken for one, an upload would change its road.
  [new Error('could not fetch these urls'), false],
  [duplicate, false],
  [null, false],
])('%j refuses the caller: %s', (error, isRefused) => {
  expect(isCallerRefused(error)).toBe(isRefused)
})

// With nothing but text, the first matching pattern decides. "Failed to send a request to the Edge
// Function" also fits the server's pattern, and is "line" only because that one is asked earlier.
// What fits no pattern is "refused".
it.each([
  ['Failed to send a request to the Edge Function', 'line'],
  ['Timed out after 20000ms: day-end insert', 'line'],
  ['Edge Function returned a non-2xx status code', 'server'],
  ['<html><head><title>502 Bad Gateway</title></head></html>', 'server'],
  // The same broken line in Firefox, where a request doesn't go through the client.
  ['Content-Length header of network response exceeds response Body.', 'line'],
  ['Terminal device is not trusted', 'device'],
  ['Over credit limit (R500)', 'refused'],
])('a till that kept only "%s" knows its cause: %s', (text, cause) => {
  expect(causeOf(text)).toBe(cause)
})

// For `lower((name)::text)` the function's name is skipped because a bracket follows it, which
// leaves `name`. A field named in the reply goes before anything read from the database's text.
it.each([
  [duplicate, ['customer_id', 'sku']],
  [
    { details: 'Key (customer_id, lower((name)::text))=(0b6f, rusks) already exists.' },
    ['customer_id', 'name'],
  ],
  [{ message: 'null value in column "price" of relation "products" violates not-null' }, ['price']],
  [{ message: 'Another branch has the code CPT already.', reply: { field: 'code' } }, ['code']],
  [new Error('x'), []],
])('%j names the columns %j', (error, columns) => {
  expect(refusedColumns(error)).toEqual(columns)
})
