/*
 * Drives watchRights by a fake clock against a mocked client whose role, failures and number of
 * questions the tests set and read. Each test begins after a first answer, which becomes the known
 * state without a call of onChange. From there a tick, a refusal or a focus event makes the watch
 * ask again.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { noteRefusal } from '@/core/refusals'
import { type RightsWatch, watchRights } from './rightsWatch'

const backend = vi.hoisted(() => ({ role: 'branch_manager', isDown: false, questions: 0 }))
vi.mock('@/core/backendClient', () => {
  // Each step of the chain returns the same object, and only throwOnError answers, so one read
  // counts as one question.
  const query = {
    select: () => query,
    eq: () => query,
    order: () => query,
    maybeSingle: () => query,
    async throwOnError() {
      backend.questions++
      // The question itself may be what is refused.
      noteRefusal()
      if (backend.isDown) throw new TypeError('Failed to fetch')
      return { data: { user_roles: { role: backend.role }, user_assignments: [], user_permissions: [] } }
    },
  }
  const auth = { getSession: async () => ({ data: { session: {} } }) }
  return { backendClient: { auth, from: () => query } }
})

const onChange = vi.fn(async () => {})
let watch: RightsWatch
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

beforeEach(async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockReturnValue()
  Object.assign(backend, { role: 'branch_manager', isDown: false, questions: 0 })
  onChange.mockReset()
  // The known rights outlive a watch in their module. A new user id keeps those of the last test
  // from being compared with these.
  watch = watchRights(crypto.randomUUID(), onChange)
  await pass(0)
})
afterEach(() => {
  // The listeners on window, document and refusals would otherwise go on asking during the next
  // test.
  watch.stop()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

it('tells once of a change, within a minute or after a refusal', async () => {
  backend.role = 'cashier'
  await pass(60_000)
  expect(onChange).toHaveBeenCalledOnce()
  backend.role = 'waiter'
  noteRefusal()
  await pass(0)
  expect(onChange).toHaveBeenCalledTimes(2)
  await pass(120_000)
  expect(onChange).toHaveBeenCalledTimes(2)
})

it('asks nothing while nobody looks or the line is gone, and at once when somebody is back', async () => {
  backend.role = 'cashier'
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  await pass(120_000)
  hidden.mockReturnValue(false)
  const onLine = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  await pass(120_000)
  // The one question is that of beforeEach: four ticks have passed, two while hidden and two
  // offline.
  expect(backend.questions).toBe(1)
  onLine.mockReturnValue(true)
  window.dispatchEvent(new Event('focus'))
  await pass(0)
  expect(onChange).toHaveBeenCalledOnce()
})

it('keeps to what it knew until an answer comes and the page has followed it', async () => {
  backend.isDown = true
  await pass(60_000)
  expect(onChange).not.toHaveBeenCalled()
  Object.assign(backend, { isDown: false, role: 'cashier' })
  onChange.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  await pass(120_000)
  // What is known moves on only after onChange succeeds. The call at the second minute fails, so
  // the third minute finds the same difference and tells it again.
  expect(onChange).toHaveBeenCalledTimes(2)
})
