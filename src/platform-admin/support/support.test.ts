import { expect, it } from 'vitest'
import { runIdempotencySimulation } from './offline-review/simulations'
import { type ActivityReport, reportFile } from './reports/activityReports'

it('gives one sale one name, whatever attempt it is', async () => {
  const { lines, isPassed } = await runIdempotencySimulation('', '')
  expect(isPassed).toBe(true)
  expect(lines[1]).toBe('client_sale_id: offline_c8e5d68324229b8316854beb49efd8cb')
  expect((await runIdempotencySimulation('', 'POS-2')).lines[1]).not.toBe(lines[1])
})

it('writes the log of a till as a file that names it', () => {
  const report = {
    terminal_name: 'POS 1',
    created_at: '2025-03-01T08:15:30.123+00:00',
    uploaded_by_name: null,
    uploaded_by: null,
    entry_count: 1,
    error_count: 0,
    note: 'Line was gone',
  } as ActivityReport
  const { name, text } = reportFile(report, [
    { ts: '2025-03-01T08:15:30.000Z', level: 'error', category: 'sync', message: 'Upload failed' },
  ])
  expect(name).toBe('activity-POS 1-2025-03-01-08-15-30.txt')
  expect(text.split('\n').slice(-2)).toEqual([
    'Note: Line was gone',
    '2025-03-01T08:15:30.000Z ERROR   sync         Upload failed',
  ])
})
