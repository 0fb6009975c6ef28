/*
 * Uploads a terminal's log to a running test backend and then reads the table of reports. The
 * first answer is thrown away after the backend has handled the request, so the repeated upload
 * must be recognised as the same report. A third upload, after a confirmed one, must count as new.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { type Backend, startTestBackend } from '../../../backend/testing'
import { uploadActivityLog } from './uploadActivityLog'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
newDevice()
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

it('gives support the log once, also when the first answer is lost', async () => {
  const { branchId, people } = await signedInTill(backend)
  logTerminalActivity('print', 'Printer failed', undefined, 'error')
  const log = { branchId, staffId: people.branch_manager.id, note: '  ' }

  const { fetch } = globalThis
  vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
    await fetch(...request)
    throw new TypeError('Failed to fetch')
  })
  await expect(uploadActivityLog(log)).rejects.toThrow()
  expect(await uploadActivityLog(log)).toEqual({ entries: 1, errorCount: 1 })
  // What is sent from now on is another report.
  await uploadActivityLog({ ...log, note: 'Paper was in' })

  const { rows } = await backend.context.db.query(
    'select note, error_count as errors, uploaded_by = $2 as own from terminal_activity_reports where branch_id = $1 order by created_at',
    [branchId, people.branch_manager.id],
  )
  // Three uploads reached the backend, but two rows remain. The blank note of the first was
  // trimmed and stored as null.
  expect(rows).toEqual([
    { note: null, errors: 1, own: true },
    { note: 'Paper was in', errors: 1, own: true },
  ])
})
