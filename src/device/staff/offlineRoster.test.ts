/*
 * Runs the offline roster against real local storage and real hashing, from writing the list to
 * judging a manager's PIN. Before each test the storage is emptied, the terminal is signed in at
 * b1 and two people are stored, so a test that needs another state writes it over that one. Wrong
 * PINs are counted in the same storage, which is why clearing it also lifts a lock.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { textFromBase64 } from '@/shared/base64'
import { verifyOfflineManagerPin } from './managerOverride'
import { cacheOfflineWaiter, findOfflineWaiterByCode, writeOfflineRoster } from './offlineRoster'

const BRANCH = 'b1'
/** The real thing takes a tenth of a second a code. */
const QUICK = { waiter_code_salt: 'a7'.repeat(16), waiter_code_iterations: 1 }
/**
 * The code is in clear, so writeOfflineRoster hashes it, with the salt it finds on the list.
 * Without QUICK it would draw a new salt with 200,000 iterations.
 */
const MANAGER = {
  id: 'nomsa',
  full_name: 'Nomsa Dlamini',
  waiter_code: '4821',
  roles: ['branch_manager'],
  ...QUICK,
}
const CASHIER = { id: 'sipho', full_name: 'Sipho Nkosi', waiter_code: '1111', roles: ['cashier'], ...QUICK }

const signInAt = (branch_id: string) =>
  localStorage.setItem('terminal_session', JSON.stringify({ terminal_id: 't1', branch_id }))
/**
 * The roster lies there as base64; searching the raw text for a name or a code would prove
 * nothing.
 */
const stored = () => textFromBase64(localStorage.getItem(`offline_waiters_${BRANCH}`)!)

beforeEach(async () => {
  localStorage.clear()
  signInAt(BRANCH)
  await writeOfflineRoster(BRANCH, [MANAGER, CASHIER])
})
afterEach(() => void vi.useRealTimers())

it('finds people by their code without keeping the code', async () => {
  expect(stored()).toContain('Nomsa Dlamini')
  expect(stored()).not.toMatch(/4821|1111/)
  expect(await findOfflineWaiterByCode(BRANCH, ' 4821 ')).toMatchObject({ id: 'nomsa', waiter_code: '4821' })
  expect(await findOfflineWaiterByCode(BRANCH, '4822')).toBeNull()
})

it('hashes the codes of a roster that an older release has stored', async () => {
  // Plain JSON is told from base64 by its leading brace. The first lookup stores the list anew
  // with hashes.
  localStorage.setItem(`offline_waiters_${BRANCH}`, JSON.stringify({ savedAt: 'then', waiters: [CASHIER] }))
  expect(await findOfflineWaiterByCode(BRANCH, '1111')).toMatchObject({ id: 'sipho', roles: ['cashier'] })
  expect(stored()).not.toContain('1111')
})

it('never uses the roster of a branch to which the terminal belonged before', async () => {
  // The list of b1 is still stored and the code would match: the session's branch alone decides.
  signInAt('b2')
  expect(await findOfflineWaiterByCode(BRANCH, '4821')).toBeNull()
  expect(await verifyOfflineManagerPin(BRANCH, '4821', 'exit_pos')).toMatchObject({ ok: false })
})

it("keeps a person's own rights when he signs in, and never gives him those that came with the code", async () => {
  await cacheOfflineWaiter(BRANCH, { id: 'nomsa', full_name: 'Nomsa Dlamini', waiter_code: '5930' })
  expect(await verifyOfflineManagerPin(BRANCH, '5930', 'exit_pos')).toMatchObject({
    ok: true,
    level: 'Branch Manager',
  })
  // Nomsa's code now belongs to another id, so her entry goes, and her roles with it.
  await cacheOfflineWaiter(BRANCH, { id: 'new', full_name: 'New waiter', waiter_code: '5930' })
  expect(await findOfflineWaiterByCode(BRANCH, '5930')).toMatchObject({ id: 'new', roles: [] })
  expect(await verifyOfflineManagerPin(BRANCH, '5930', 'exit_pos')).toMatchObject({ ok: false })
})

it.each([
  ['a cashier', ['cashier'], [], 'void_transactions', null],
  ['a cashier who may void sales', ['cashier'], ['void_transactions'], 'void_transactions', 'Manager'],
  ['a cashier who may only exit the till', ['cashier'], ['exit_pos'], 'void_transactions', null],
  [
    'a cashier who may void sales, where only managers may',
    ['cashier'],
    ['void_transactions'],
    'manage_day_end',
    null,
  ],
  [
    'an owner who manages the branch',
    ['branch_manager', 'customer_admin'],
    [],
    'manage_day_end',
    'Customer Admin',
  ],
  ['a branch manager without grants', ['branch_manager'], [], 'void_transactions', 'Branch Manager'],
] as const)('judges %s', async (_, roles, manager_permissions, permission, level) => {
  // Replaces both people, so that 1111 can only be the person judged.
  await writeOfflineRoster(BRANCH, [
    { ...CASHIER, roles: [...roles], manager_permissions: [...manager_permissions] },
  ])
  const decision = await verifyOfflineManagerPin(BRANCH, '1111', permission)
  expect(decision).toMatchObject(level ? { ok: true, level } : { ok: false })
})

it('locks manager PINs after five wrong ones, also over a reload and with the clock set back', async () => {
  // Only Date is faked: it stands still until set, while hashing goes on as usual.
  vi.useFakeTimers({ toFake: ['Date'] })
  for (let wrong = 0; wrong < 5; wrong++) await verifyOfflineManagerPin(BRANCH, '0000', 'exit_pos')
  vi.resetModules()
  const { verifyOfflineManagerPin: afterReload } = await import('./managerOverride')
  const allows = async () => (await afterReload(BRANCH, '4821', 'exit_pos')).ok
  expect(await allows()).toBe(false)
  // The lock of 30 s starts anew from the earlier time, instead of lasting an hour and 30 s.
  vi.setSystemTime(Date.now() - 3_600_000)
  expect(await allows()).toBe(false)
  // Staff still sign in and sell.
  expect(await findOfflineWaiterByCode(BRANCH, '1111')).not.toBeNull()
  vi.setSystemTime(Date.now() + 15 * 60_000)
  expect(await allows()).toBe(true)
})
