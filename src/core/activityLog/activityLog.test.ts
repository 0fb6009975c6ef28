/*
 * Runs the activity log through its exported functions and looks at what it keeps, tells its
 * listeners and prints. The entries live in the module and in localStorage, so the log is emptied
 * before each test.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import {
  clearTerminalActivityLog,
  formatTerminalActivityLog,
  getTerminalActivityLog,
  logTerminalActivity,
  subscribeTerminalActivityLog,
} from './activityLog'

beforeEach(() => clearTerminalActivityLog())

it('keeps the last 500 entries over a reload', async () => {
  // Zero to 500 makes 501 entries, one above the limit: "Sale 0" falls out and "Sale 1" becomes
  // the first.
  for (let sale = 0; sale <= 500; sale++) logTerminalActivity('sale', `Sale ${sale}`)
  // Without this the import would give the same module back, with its entries still in memory, and
  // storage would not be read.
  vi.resetModules()
  const { getTerminalActivityLog: afterReload } = await import('./activityLog')
  expect(afterReload()).toHaveLength(500)
  expect(afterReload()[0]).toMatchObject({ message: 'Sale 1' })
})

it('takes any details, and no more of them than it can keep', () => {
  const circle: Record<string, unknown> = {}
  circle.self = circle
  for (const data of [undefined, null, new TypeError('No paper'), 'x'.repeat(600), circle]) {
    logTerminalActivity('print', 'Slip', data)
  }
  const [none, empty, error, long, broken] = getTerminalActivityLog().map(({ data }) => data)
  expect([none, empty, error]).toEqual([undefined, null, { name: 'TypeError', message: 'No paper' }])
  // The first 500 characters of the JSON text, its opening quote among them, and the ellipsis.
  expect(long).toHaveLength(501)
  expect(broken).toBe('[object Object]')
})

it('tells every listener, also after one that fails', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const listener = vi.fn()
  const removers = [
    subscribeTerminalActivityLog(() => {
      // A Set is walked in the order of insertion, so the second listener is reached only if this
      // error is caught.
      throw new Error('gone')
    }),
    subscribeTerminalActivityLog(listener),
  ]
  logTerminalActivity('sync', 'Two sales wait', { count: 2 }, 'warn')
  // Clearing notifies as well, so a listener still registered would be called a second time.
  for (const remove of removers) remove()
  clearTerminalActivityLog()
  expect(listener).toHaveBeenCalledTimes(1)
})

it('writes one line an entry for whoever copies it', () => {
  logTerminalActivity('sync', 'Two sales wait', { count: 2 }, 'warn')
  expect(formatTerminalActivityLog()).toMatch(/^\S+Z WARN {4}sync {9}Two sales wait :: \{"count":2\}$/)
})
