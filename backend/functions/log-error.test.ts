/*
 * Sends reports to the error log function on a backend that both tests share, then looks at the
 * stored rows or at the answer. The first test expects its report to be the only row in
 * `error_logs`, so it has to run before the second one fills that table.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Backend, clientFor, startTestBackend } from '../testing'

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

it('stores the report of a device whose session has run out, and cuts what is too long', async () => {
  const response = await fetch(`${backend.url}/functions/v1/log-error`, {
    method: 'POST',
    headers: { authorization: `Bearer ${await backend.context.signToken({ role: 'authenticated' }, -1)}` },
    body: JSON.stringify({
      error_type: 'SERVER_ERROR',
      error_message: 'x'.repeat(5_000),
      context: { url: '/pos', log: 'y'.repeat(50_000) },
      severity: 'unheard of',
    }),
  })
  expect(await response.json()).toEqual({ ok: true })
  const { rows } = await backend.context.db.query(
    `select error_type, length(error_message) as length, severity, is_resolved from error_logs`,
  )
  // The 5,000 letters come back as 4,000, and the unknown severity has become 'medium' instead of
  // failing the whole report.
  expect(rows).toEqual([
    { error_type: 'SERVER_ERROR', length: 4_000, severity: 'medium', is_resolved: false },
  ])
})

it('stops storing when reports flood in', async () => {
  // With 300 rows from this minute the limit is reached exactly, so the very next report is
  // refused.
  await backend.context.db.query(
    `insert into error_logs (error_type, error_message) select 'FLOOD', 'x' from generate_series(1, 300)`,
  )
  const client = await clientFor(backend)
  const { data } = await client.functions.invoke('log-error', {
    body: { error_type: 'SERVER_ERROR', error_message: 'one more' },
  })
  // A refusal arrives as ordinary data with `ok: false`, not as an error of the client.
  expect(data).toMatchObject({ ok: false, error: 'Too many error reports.' })
})
