/*
 * Checks against a test backend that a counted float leads to one session, even when the request
 * is repeated or its answer is lost. Each test has a new tenant and a new shift to open, and the
 * session rows are read from the database, so that the till's own answer is not the only witness.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { sastDateString } from '@/shared/tradingDay'
import { newCashSessionId } from '@/terminal/sessions/offlineCashSessions'
import { syncPendingSessions } from '@/terminal/sessions/syncSessions'
import { newDevice, withoutTimeLimits } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { till } from '@/testing/tillClient'
import { type Backend, type Client, startTestBackend, type Tenant } from '../../../backend/testing'
import { countedTotal, openShift, type ShiftToOpen } from './openShift'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
let tenant: Tenant
let shift: ShiftToOpen
const device = newDevice()
vi.spyOn(console, 'warn').mockImplementation(() => {})

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

beforeEach(async () => {
  localStorage.clear()
  device.onLine = true
  tenant = await signedInTill(backend)
  // Without limits a slow run cannot turn an opened shift into an unreachable one.
  till.client = withoutTimeLimits(till.client as Client)
  shift = {
    clientSessionId: newCashSessionId(),
    branchId: tenant.branchId,
    terminalId: tenant.terminalId,
    userId: tenant.people.cashier.id,
    float: 603.5,
    tradingDate: sastDateString(),
  }
})

const sessions = async () => {
  const { rows } = await backend.context.db.query<{ id: string; float: number }>(
    'select id, opening_balance::float as float from cash_register_sessions where branch_id = $1',
    [tenant.branchId],
  )
  return rows
}

it('opens one session with the counted float, also when it is asked three times at once', async () => {
  // All three carry the same client session id and run side by side, so none can rely on another
  // having finished.
  const opened = await Promise.all([openShift(shift), openShift(shift), openShift(shift)])
  const [session, ...others] = await sessions()
  expect(others).toEqual([])
  expect(session).toMatchObject({ float: 603.5 })
  for (const { sessionId, openingBalance } of opened) {
    expect([sessionId, openingBalance]).toEqual([session!.id, 603.5])
  }
})

it('finds the session again that the backend opened without its answer coming back', async () => {
  const { functions } = till.client as Client
  // Lets the backend do its work, then throws the answer away and reports a lost connection.
  const invoke: typeof functions.invoke = async (...call) => {
    await functions.invoke(...call)
    return { data: null, error: new TypeError('Failed to fetch') } as never
  }
  const client = till.client
  till.client = { functions: { invoke } }
  expect(await openShift(shift)).toEqual({
    sessionId: shift.clientSessionId,
    openingBalance: 603.5,
    tradingDate: shift.tradingDate,
    how: 'unreachable',
  })
  till.client = client
  // The session is sent a second time and counts as synced, while the backend still holds a single
  // row for it.
  expect(await syncPendingSessions()).toEqual({ synced: 1, failed: 0 })
  expect(await sessions()).toHaveLength(1)
})

it('resumes the open shift of the terminal with its own float, and gives one without a float the count', async () => {
  await openShift({ ...shift, float: 0 })
  // A new session id, so the open shift has to be found by something other than that id.
  const again = { ...shift, clientSessionId: newCashSessionId(), float: 500 }
  expect(await openShift(again)).toMatchObject({ how: 'resumed', openingBalance: 500 })
})

it('adds a drawer up to the cent', () => {
  // 3 × 200 + 7 × 0.50 = 603.50.
  expect(countedTotal({ 200: 3, 0.5: 7 })).toBe(603.5)
  // In floating point 3 × 0.1 is 0.30000000000000004; the total must still be exact.
  expect(countedTotal({ 0.1: 3, 0.2: 1 })).toBe(0.5)
})
