/*
 * Checks an operator's figures on calls and errors by filling performance_metrics and error_logs
 * with known rows and comparing what the database functions answer. One backend and one
 * global_admin serve all the tests, and nothing is cleared between them.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Backend, clientFor, newPerson, startTestBackend } from '../testing'

let backend: Backend
let operator: Awaited<ReturnType<typeof clientFor>>
beforeAll(async () => {
  backend = await startTestBackend()
  operator = await clientFor(backend, await newPerson(backend, 'global_admin'))
})
afterAll(() => backend.close())

const query = async (text: string) => (await backend.context.db.query(text)).rows

/** Calls as browsers keep them: each failed and slow one, and one in a thousand of the others. */
const sampled = (calls: string, one_in: number, from: string) => `
  insert into performance_metrics (metric_type, name, duration_ms, success, context, created_at)
  select 'api', ${calls}, '{"one_in": ${one_in}}', now() - interval '10 minutes' from ${from}`

it('measures all calls by the samples of them', async () => {
  await query(sampled(`'x.test/sales', 100, true`, 1000, 'generate_series(1, 997)'))
  await query(sampled(`'x.test/reports', 2000, true`, 1, 'generate_series(1, 2800)'))
  await query(sampled(`'x.test/reports', null, false`, 1, 'generate_series(1, 200)'))
  // An earlier release kept no fast call: beside its failures nothing would be left.
  await query(`insert into performance_metrics (metric_type, name, duration_ms, success)
    select 'api', 'x.test/sales', 30, false from generate_series(1, 500)`)
  // 997 samples stand for 1000 calls each; with 2800 and 200 kept singly that makes a million
  // calls from 3997 samples. Slow calls are under 0.3 percent of them, so p95 stays at 100, where
  // counting samples alone would give 2000. The 500 rows without one_in are left out, or failed
  // would be 700.
  const { data } = await operator.rpc('performance_figures', { _minutes: 360 })
  expect(data).toMatchObject({
    samples: 3997,
    calls: 1_000_000,
    failed: 200,
    api: { p50: 100, p95: 100 },
    db: null,
    endpoints: [
      { name: 'x.test/reports', p95: 2000, calls: 2800, failures: 0 },
      { name: 'x.test/sales', p95: 100, calls: 997_000 },
    ],
  })
  const { buckets } = data as { buckets: { calls: number; api_p95: number | null }[] }
  // 360 minutes in 36 buckets make ten minutes each, so rows ten minutes old land in the last but
  // one. An empty bucket has null, not 0, as its time.
  expect(buckets).toHaveLength(36)
  expect(buckets.slice(-2)).toMatchObject([
    { calls: 1_000_000, api_p95: 100 },
    { calls: 0, api_p95: null },
  ])
})

// The cases fit one rule: take the first value whose running weight exceeds the share. 95 percent
// of 20 is 19, so the twentieth value is taken. Results are rounded, 2.6 to 3.
it.each([
  [[10, 20], 50, 20],
  [[5], 95, 5],
  [[1.4, 2.6], 95, 3],
  [Array.from({ length: 20 }, (_, place) => place), 95, 19],
  [[], 50, null],
])('%j have at %i percent %s', async (values, percent, expected) => {
  const { rows } = await backend.context.db.query(
    `select internal.weighted_percentile($1, array_fill(1, array[cardinality($1::numeric[])]), $2) as value`,
    [values, percent],
  )
  expect(rows).toEqual([{ value: expected }])
})

it('counts open errors by who met them, and those of demo companies by themselves', async () => {
  await query(`insert into customers (name, code, is_demo) values ('Shown', 'SHOWN', true)`)
  await query(`
    insert into error_logs (error_type, severity, user_email, is_resolved, occurrences, context)
    select type, severity, email, resolved, times, jsonb_build_object('tenant_id', (select id from customers where code = 'SHOWN'))
    from (values
      ('REACT_CRASH', 'critical', 'a@b.test', false, 3000), ('SYNC', 'high', null, false, 1), ('SYNC', 'critical', null, true, 9),
      ('DEMO_SEED_FAILED', 'high', 'a@b.test', false, 1), ('DEMO_SEED_FAILED', 'high', null, true, 1),
      ('DEMO_RESET_FAILED', 'high', null, false, 1)) as given (type, severity, email, resolved, times)`)
  // Four rows are open, with 3000 + 1 + 1 + 1 reports. A demo failure counts under demo even with
  // an email, which leaves one each for user and system.
  expect((await operator.rpc('error_figures')).data).toEqual({
    open: 4,
    reports: 3003,
    critical: 1,
    demo: 2,
    user: 1,
    system: 1,
    // With the seeded company and where it trains.
    demo_requests: 3,
  })
  // All six errors carry this company's id, but these counts fit the two seed failures alone.
  expect((await operator.rpc('demo_requests')).data?.[0]).toMatchObject({
    name: 'Shown',
    open_errors: 1,
    resolved_errors: 1,
    stores: 0,
  })
})
