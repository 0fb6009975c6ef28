import { expect, it } from 'vitest'
import { isAuthOrRlsError } from './rightsError'

it.each([
  [{ code: '42501' }, true],
  [{ code: 'PGRST301', message: 'x' }, true],
  [{ status: 403 }, true],
  [{ statusCode: '401' }, true],
  [new Error('new row violates row-level security policy'), true],
  [new Error('RLS refused it'), true],
  // A network failure that names addresses is none of ours: taken for one, an upload would change its road.
  [new Error('could not fetch these urls'), false],
  [{ code: '23505', status: 409, message: 'duplicate key value' }, false],
  [null, false],
])('%j: %s', (error, isRights) => {
  expect(isAuthOrRlsError(error)).toBe(isRights)
})
