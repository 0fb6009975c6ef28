import { afterAll, expect, it, vi } from 'vitest'
import { callServerFunction, ServerFunctionError } from '@/core/serverFunctions'
import { insert } from '../../../backend/schema/openSchema'
import { clientFor, newPerson, startTestBackend } from '../../../backend/testing'
import { deleteRunsUntil, refusalOf, testFigures } from './aiTests'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
const { db } = backend.context
core.backendClient = await clientFor(backend, await newPerson(backend, 'global_admin'))
afterAll(() => backend.close())

const issue = (title: string, severity: string, location: string) => ({ title, severity, location })
const run = (created_at: string, status: string, results: object) =>
  insert(db, 'ai_test_results', { created_at, status, test_scope: 'branch', results })

it('lists each grave issue once, as it was last told and since when it is known, and deletes what was counted', async () => {
  await run('2026-03-01T08:00:00Z', 'fail', {
    issues: [issue('Twice', 'high', 'old'), issue('Gone', 'critical', 'x')],
  })
  await run('2026-03-05T08:00:00Z', 'warning', {
    issues: [issue('Slow', 'medium', 'y'), issue('Twice', 'critical', 'new')],
  })
  // A service may leave out what it found nothing for.
  await run('2026-03-06T08:00:00Z', 'pass', { summary: 'Sound' })
  const figures = await testFigures.queryFn()
  expect(figures).toMatchObject({ runs: 3, failed: 1, warnings: 1 })
  expect(
    figures.issues.map(({ title, location, first_met }) => [title, location, first_met.slice(0, 10)]),
  ).toEqual([
    ['Twice', 'new', '2026-03-01'],
    ['Gone', 'x', '2026-03-01'],
  ])

  await run('2026-03-07T08:00:00Z', 'pass', {})
  await deleteRunsUntil(figures.newest!)
  expect(await testFigures.queryFn()).toMatchObject({ runs: 1, issues: [] })
})

it('says that nothing was reviewed, and keeps no run', async () => {
  const asked = callServerFunction('ai-tester', { testScope: 'all', testType: 'all', manual: true })
  const refusal = await asked.catch((error: Error) => error)
  expect(refusalOf(refusal as Error)).toMatchObject({ title: 'Nothing was reviewed', isFinal: false })
  expect(await testFigures.queryFn()).toMatchObject({ runs: 1 })
})

it.each([
  ['credits', { errorType: 'PAYMENT_REQUIRED' }, '', { isFinal: true, text: 'Not enough AI credits.' }],
  [
    'a limit',
    { errorType: 'RATE_LIMIT', error: 'Wait a minute' },
    '',
    { isFinal: false, text: 'Wait a minute' },
  ],
  ['a limit behind words', {}, 'Failed: {"errorType":"RATE_LIMIT"}', { title: 'Rate Limit Exceeded' }],
])('tells a refusal for %s from a fault', (_, reply, text, expected) => {
  expect(refusalOf(new ServerFunctionError(text, 'connection', 500, reply))).toMatchObject(expected)
  expect(refusalOf(new ServerFunctionError('No answer', 'connection', null, {}))).toBeUndefined()
})
