import { beforeEach, expect, it, vi } from 'vitest'
import { smsBalanceView } from './SmsBalanceChip'
import { removedRows, wipeSandbox } from './sandbox'

const backend = vi.hoisted(() => ({ reply: {}, updates: [] as unknown[] }))
vi.mock('@/core/serverFunctions', () => ({ callServerFunction: async () => backend.reply }))
vi.mock('@/core/writes', () => ({
  updateExpected: async (...update: unknown[]) => void backend.updates.push(update),
}))
beforeEach(() => {
  backend.updates = []
})

it('goes live only when no test row was left in the books', async () => {
  backend.reply = { results: { sales: { deleted: 4 }, refunds: { error: 'locked' } } }
  expect(removedRows(await wipeSandbox('b1', true))).toBe(4)
  expect(backend.updates).toEqual([])
  backend.reply = { results: { sales: { deleted: 4 }, stock: {} } }
  await wipeSandbox('b1', false)
  expect(backend.updates).toEqual([])
  await wipeSandbox('b1', true)
  expect(backend.updates).toEqual([['branches', 'b1', {}, { is_sandbox: false }]])
})

it.each([
  [50, false, 'fine', 'SMS Portal: 50 credits'],
  [49, false, 'low', 'SMS Portal: 49 credits — low!'],
  [0, false, 'empty', 'SMS Portal: 0 credits — low!'],
  [null, false, 'fine', 'SMS Portal balance unavailable'],
  [50, true, 'empty', 'Could not load SMS Portal balance'],
])('warns in time of an SMS account with %s credits (failed: %s)', (balance, failed, state, hint) => {
  expect(smsBalanceView(balance, failed)).toMatchObject({ state, hint })
})
