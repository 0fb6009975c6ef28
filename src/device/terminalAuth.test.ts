/*
 * Checks which identity a device may send, worked out from two records in local storage: the
 * session and the device's trust. Both are written afresh before each test, and they have to agree
 * unless a record names where it was made.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { getTerminalAuth, noteTerminalProxyError, onTerminalRefused } from './terminalAuth'

/**
 * A null is stored as the text "null", so the key is there but holds no record.
 */
const signIn = (session: object | null, trust: object | null) => {
  localStorage.setItem('terminal_session', JSON.stringify(session))
  localStorage.setItem('terminal_device_trust', JSON.stringify(trust))
}
const session = { terminal_id: 't1', branch_id: 'b1', customer_id: 'c1' }
const trust = { v: 2, deviceId: 'd1', terminalId: 't1', branchId: 'b1', customerId: 'c1' }

beforeEach(() => signIn(session, trust))

it('names the terminal only for its own branch', () => {
  const identity = { terminalId: 't1', branchId: 'b1', customerId: 'c1', deviceId: 'd1' }
  expect(getTerminalAuth()).toEqual(identity)
  expect(getTerminalAuth({ branchId: 'b1' })).toEqual(identity)
  expect(getTerminalAuth({ branchId: 'b2' })).toBeNull()
  signIn(session, { ...trust, branchId: 'b2' })
  expect(getTerminalAuth()).toBeNull()
  // A session without a branch takes it from the trust, but the company stays null although the
  // trust names c1.
  signIn({ terminal_id: 't1' }, trust)
  expect(getTerminalAuth()).toMatchObject({ branchId: 'b1', customerId: null })
  signIn(session, null)
  expect(getTerminalAuth()).toBeNull()
  signIn(null, trust)
  expect(getTerminalAuth()).toBeNull()
})

it('sends a record as the terminal that made it, also after the device became another one', () => {
  signIn(
    { terminal_id: 't2', branch_id: 'b2', customer_id: 'c1' },
    { ...trust, terminalId: 't2', branchId: 'b2' },
  )
  const madeAt = { terminalId: 't1', branchId: 'b1' }
  // The company is left out: c1 comes from what the device is now, not from the record.
  expect(getTerminalAuth({ madeAt })).toMatchObject({ terminalId: 't1', branchId: 'b1', customerId: null })
  // Here the record lacks its terminal, and the trust for the same branch supplies t1 and c1.
  signIn(null, trust)
  expect(getTerminalAuth({ madeAt: { branchId: 'b1' } })).toMatchObject({
    terminalId: 't1',
    customerId: 'c1',
  })
})

it('stops asking once the server refused the device, but still uploads what waits', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const asked = vi.fn()
  onTerminalRefused(asked)
  // Not every refusal counts: an ordinary denial leaves the identity in use.
  noteTerminalProxyError(new Error('permission denied'))
  expect(asked).not.toHaveBeenCalled()
  expect(getTerminalAuth()).not.toBeNull()
  noteTerminalProxyError(new Error('This device is Not Trusted.'))
  // A second refusal, this time a bare string, adds neither a warning nor a call.
  noteTerminalProxyError('not trusted')
  expect(warn).toHaveBeenCalledTimes(1)
  expect(asked).toHaveBeenCalledTimes(1)
  expect(getTerminalAuth()).toBeNull()
  expect(getTerminalAuth({ evenIfRefused: true })).not.toBeNull()
  // Even an empty madeAt marks an upload of something already recorded, which a refusal doesn't
  // hold back.
  expect(getTerminalAuth({ madeAt: {} })).not.toBeNull()
})
