import { expect, it, vi } from 'vitest'
import { busiestCaller, formatBytes, type Job, jobLoad, perMinute, runsPerDay, writeLoad } from './cloudUsage'

vi.mock('@/core/backendClient', () => ({ backendClient: null }))

const job = (more: Partial<Job>): Job => ({
  id: 'a',
  name: 'a',
  active: true,
  calls_function: true,
  runs: 0,
  failures: 0,
  avg_ms: null,
  ...more,
})

it('tells sizes in the unit that suits them', () => {
  const sizes = [0, 999, 1000, 1_234_567, 999_999, 5e15]
  expect(sizes.map(formatBytes)).toEqual(['0 B', '999 B', '1.00 KB', '1.23 MB', '1.00 MB', '5000.00 TB'])
})

it.each([
  ['* * * * *', 1440, 'High'],
  ['* 3 * * *', 60, 'Medium'],
  ['*/5 * * * *', 288, 'High'],
  ['*/7 * * * *', 216, 'Medium'],
  ['15 * * * *', 24, 'Medium'],
  ['30 2,14 * * *', 2, 'Low'],
  ['0 */2 * * *', 12, 'Low'],
  ['0,30 8-17 * * 1-5', 20, 'Low'],
  ['30 seconds', 2880, 'High'],
])('knows how often a job with the schedule %s runs', (schedule, runs, load) => {
  expect(runsPerDay({ schedule })).toBe(runs)
  expect(jobLoad(job({ schedule }))).toBe(load)
  expect(jobLoad(job({ schedule, active: false }))).toBe('Inactive')
})

it('warns of the busiest job that calls a server function', () => {
  const own = job({ id: 'prices', runs: 1440, calls_function: false })
  expect(busiestCaller([own, job({ runs: 1000 })])).toBeUndefined()
  expect(busiestCaller([own, job({ runs: 1001 }), job({ id: 'b', runs: 1200 })])?.id).toBe('b')
  expect([0, 30, 90].map(perMinute)).toEqual(['—', '0.50', '1.5'])
  expect([1000, 1001, 10_001].map((writes_day) => writeLoad({ writes_day }))).toEqual([
    'Low',
    'Medium',
    'High',
  ])
})
