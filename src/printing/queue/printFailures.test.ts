/*
 * Checks when the failure watch rings, falls silent and recovers, and which printer is proposed in
 * place of a failed one. Sound, job reading and the change call are mocked, and fake timers run
 * the watch's 20 and 30 second intervals.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PrintFailureWatch } from './printFailures'
import { readPrintJobs } from './printJobs'
import { printerInstead } from './seeToFailures'

/**
 * Vitest lifts vi.mock above the imports, so what the factories use has to be hoisted with it.
 */
const { beep, calls } = vi.hoisted(() => ({ beep: vi.fn(), calls: { tell: () => {} } }))
vi.mock('@/shared/alertAudio', () => ({
  getAlertAudioContext() {
    beep()
    // Null ends playPrintFailureBeep right after the call was counted, so no audio is needed.
    return null
  },
}))
vi.mock('./printJobs')
vi.mock('./calls', () => ({
  onPrintJobsChanged(_: string, listener: () => void) {
    calls.tell = listener
    return () => {}
  },
}))

/**
 * The first word of an id serves as its job type: 'kitchen_order 2' is a critical job, 'report 1'
 * is not.
 */
const failed = (...jobs: string[]) =>
  vi
    .mocked(readPrintJobs)
    .mockResolvedValue(
      jobs.map((id) => ({ id, job_type: id.split(' ')[0] }) as Awaited<ReturnType<typeof readPrintJobs>>[0]),
    )

/**
 * Empties the count as it reads it, so each check covers just the time since the last one.
 */
const heard = () => {
  const { length } = beep.mock.calls
  beep.mockClear()
  return length
}

const SECOND = 1000
const after = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * SECOND)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('rings once for the page with each new failure, and on while an order is missing in the kitchen', async () => {
  failed()
  const watch = new PrintFailureWatch('branch')
  const ends = [watch.subscribe(() => {}), watch.subscribe(() => {})]
  failed('report 1')
  // One second past the 20 second reading, so exactly one has run.
  await after(21)
  expect(heard()).toBe(1)
  await after(100)
  expect(heard()).toBe(0)

  // As many as before, but not the same.
  failed('kitchen_order 2')
  calls.tell()
  await after(0)
  expect([heard(), watch.read().alarms]).toEqual([1, 1])
  await after(61)
  // The bell started with the new order, so 61 seconds hold its rings at 30 and 60.
  expect(heard()).toBe(2)

  watch.mute(true)
  await after(61)
  expect(heard()).toBe(0)

  // Whoever muted the last trouble hears of the next.
  failed()
  await after(21)
  failed('receipt 3')
  await after(21)
  expect(heard()).toBe(1)

  vi.mocked(readPrintJobs).mockRejectedValue(new Error('no line'))
  await after(21)
  expect(watch.read().jobs).toHaveLength(1)
  for (const end of ends) end()
  heard()
  await after(61)
  expect(heard()).toBe(0)
})

it('moves slips where somebody looks for them, and not to the printer that has just failed', () => {
  const printer = (id: string, is_active = true, connection_type = 'qz') => ({
    id,
    name: id,
    printer_type: id.split(' ')[0]!,
    is_active,
    connection_type,
  })
  const printers = [
    printer('label'),
    printer('thermal_slip'),
    printer('kitchen', false),
    printer('kitchen dialog', true, 'browser'),
    printer('kitchen dry'),
    printer('bar'),
  ]
  const order = { job_type: 'kitchen_order', printer_id: 'kitchen dry' }
  // The others are of another type, inactive, browser-bound or the one that failed.
  expect(printerInstead(printers, [order])?.id).toBe('bar')
  expect(printerInstead(printers, [{ job_type: 'receipt', printer_id: null }])?.id).toBe('thermal_slip')
  expect(printerInstead([printer('label'), printer('kitchen dry')], [order])).toBeUndefined()
})
