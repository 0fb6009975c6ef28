/*
 * Runs printWebSlips against a faked kitchen router and a faked terminal proxy, to check which
 * slip count is confirmed and what becomes of a job waiting on the device when confirming fails.
 * The fakes read one hoisted object that each test fills before the call. The waiting jobs aren't
 * mocked: they go through IndexedDB, which the first import replaces with an in-memory one.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, it, vi } from 'vitest'
import type { KitchenRouteResult } from '@/printing/kitchen/routeKitchenTicket'
import { keepWaitingJob, readWaitingJobs } from '@/printing/queue/waitingJobs'
import { printWebSlips } from './webSlips'

const till = vi.hoisted(() => ({
  printed: {} as KitchenRouteResult,
  due: 0,
  hasLine: true,
  confirmed: [] as unknown[],
}))
vi.mock('@/printing/kitchen/routeKitchenTicket', () => ({ routeKitchenTicket: async () => till.printed }))
vi.mock('@/printing/kitchen/reportPrintIssue', () => ({ reportSlips() {} }))
vi.mock('@/device/terminalAuth', () => ({ getTerminalAuth: () => ({}) }))
vi.mock('@/device/terminalProxy', () => ({
  async askTerminalProxy(action: string, _: unknown, fields: { slips: number | null }) {
    if (action === 'claim_web_slip') {
      // The count drops with each claim: with due at 1, the first claim gets the order and the
      // second gets null, which ends the loop in printWebSlips.
      return {
        slip:
          till.due-- > 0 ? { orderId: 'o', number: '#12', items: [{ choices: [] }], mayBeCopy: false } : null,
      }
    }
    if (!till.hasLine) throw new Error('no line')
    till.confirmed.push(fields.slips)
  },
}))
vi.spyOn(console, 'error').mockReturnValue()
beforeEach(() => {
  Object.assign(till, { due: 1, hasLine: true, confirmed: [] })
})

const errors = ['Bar: Out of paper']
// Printed and waiting slips are added up: 0 + 0 with an error is confirmed as null, 0 + 1 waiting
// as 1.
it.each<[string, Partial<KitchenRouteResult>, number | null]>([
  ['has come out nowhere', { printed: 0 }, null],
  ['one station has', { printed: 1 }, 1],
  ['waits on this device', { printed: 0, waiting: ['bar'] }, 1],
])('leaves to other tills only an order whose slip %s', async (_, result, slips) => {
  till.printed = { printed: 0, skipped: 0, errors, ...result }
  await printWebSlips('branch')
  expect(till.confirmed).toEqual([slips])
})

it('marks what waits here when another till will take the order over', async () => {
  await keepWaitingJob({ id: 'bar', branchId: 'branch', orderedAt: '2027' } as never)
  till.printed = { printed: 0, skipped: 0, errors, waiting: ['bar'] }
  till.hasLine = false
  await printWebSlips('branch')
  expect(await readWaitingJobs()).toMatchObject([{ id: 'bar', mayBeCopy: true }])
})
