import { afterAll, expect, it, vi } from 'vitest'
import { insert, value } from '../../../backend/schema/openSchema'
import { clientFor, newPerson, startTestBackend } from '../../../backend/testing'
import { revenueSnapshots, subscribersOf, subscriptionHealth, trendOf } from './revenue'
import { settleOpportunity, topOpportunities, urgencyOf, usageSignals } from './upsell'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
const { db } = backend.context
core.backendClient = await clientFor(backend, await newPerson(backend, 'global_admin'))
afterAll(() => backend.close())

const company = (row: object = {}) => insert(db, 'customers', { name: 'Karoo Coffee', ...row })

it('counts more clients than one reply holds, and lists what each pays by his bill', async () => {
  const before = await subscriptionHealth.queryFn()
  const plan_id = await insert(db, 'subscription_plans', { name: 'Roast', monthly_price: 1000 })
  await db.query(
    `with companies as (insert into customers (name) select 'Client ' || n from generate_series(1, 1200) as n returning id)
     insert into tenant_subscriptions (tenant_id, plan_id, status) select id, $1, 'suspended' from companies`,
    [plan_id],
  )
  const subscribed = async (row: object, owner = {}) =>
    insert(db, 'tenant_subscriptions', { tenant_id: await company(owner), plan_id, status: 'active', ...row })
  const late = await subscribed({ status: 'past_due', discount_percent: 20 })
  const unpriced = await subscribed({ plan_id: await insert(db, 'subscription_plans', { name: 'Custom' }) })
  const trial = await subscribed({ status: 'trial' })
  const uncounted = [
    await subscribed({}, { is_demo: true }),
    await subscribed({}, { is_active: false }),
    await subscribed({ cancellation_effective_date: '2020-01-01' }),
  ]

  const after = await subscriptionHealth.queryFn()
  expect(after).toMatchObject({
    active: before.active + 1,
    trial: before.trial + 1,
    past_due: before.past_due + 1,
    suspended: before.suspended + 1200,
  })
  expect(after.plans[0]).toEqual({ name: 'Roast', clients: 1202 })

  const { data } = await subscribersOf('mrr')()
  const monthly = new Map(data!.map((subscriber) => [subscriber.id, subscriber.monthly]))
  expect([late, unpriced, trial].map((id) => monthly.get(id))).toEqual([800, null, 1000])
  expect(uncounted.filter((id) => monthly.has(id))).toEqual([])
  expect(monthly.size).toBe(after.active + after.trial + after.past_due)
})

it('shows the newest 30 snapshots from the oldest on, and a trend where there is one', async () => {
  await db.exec(`truncate revenue_snapshots;
    insert into revenue_snapshots (snapshot_date, mrr) select '2026-01-01'::date + n, n from generate_series(1, 40) as n`)
  const snapshots = await revenueSnapshots.queryFn()
  expect(snapshots.map(({ mrr }) => mrr)).toEqual(Array.from({ length: 30 }, (_, place) => place + 11))
  expect([
    trendOf(1100, 1000),
    trendOf(1000, 1100),
    trendOf(1000, 0),
    trendOf(0, 1000),
    trendOf(1000, undefined),
  ]).toEqual(['+10.0% vs prev', '−9.1% vs prev', null, null, null])
})

it('recommends a plan once for a reason, and leaves alone what was dismissed', async () => {
  const tenant_id = await company({ name: 'Outgrown' })
  const find = (reason_code = 'store_limit') =>
    db.query(
      `insert into upgrade_recommendations (tenant_id, reason_code, urgency_score) values ($1, $2, 99) returning id`,
      [tenant_id, reason_code],
    )
  const shown = async () =>
    (await topOpportunities.queryFn())
      .filter(({ client }) => client === 'Outgrown')
      .map(({ reason }) => reason)
  await find()
  await find()
  await find('terminal_limit')
  expect((await shown()).sort()).toEqual(['store limit', 'terminal limit'])
  expect(
    await value(
      db,
      `select count(*)::int from integration_events where event_type = 'upgrade_opportunity' and tenant_id = $1`,
      tenant_id,
    ),
  ).toBe(2)

  const { id } = (await topOpportunities.queryFn()).find(({ reason }) => reason === 'store limit')!
  await settleOpportunity({ id, status: 'dismissed' })
  await expect(settleOpportunity({ id, status: 'actioned' })).rejects.toThrow()
  await find()
  expect(await shown()).toEqual(['terminal limit'])
  await db.query(
    `update upgrade_recommendations set dismissed_at = now() - interval '91 days' where id = $1`,
    [id],
  )
  await find()
  expect(await shown()).toHaveLength(2)
})

it('tells how much of his plan a client uses by what was measured last', async () => {
  const tenant_id = await company({ name: 'Measured' })
  for (const [signal_type, signal_value, recorded_at] of [
    ['stores', 2, '2026-01-02'],
    ['stores', 1, '2026-01-01'],
    ['terminals', 5, '2025-01-01'],
  ]) {
    await insert(db, 'product_usage_signals', { tenant_id, signal_type, signal_value, recorded_at })
  }
  const { data } = await usageSignals()
  const measured = data!.filter(({ client }) => client === 'Measured')
  expect(measured.map(({ signal, signal_value }) => [signal, signal_value]).sort()).toEqual([
    ['stores', 2],
    ['terminals', 5],
  ])
})

it.each([
  [9, 'Critical', 'now'],
  [8, 'High', 'now'],
  [7, 'High', 'soon'],
  [5, 'Medium', 'soon'],
  [4, 'Medium', undefined],
  [3.9, 'Low', undefined],
])('calls an urgency of %d %s', (score, label, needs) => {
  expect(urgencyOf(score)).toMatchObject({ label, ...(needs && { needs }) })
  expect(urgencyOf(score).needs).toBe(needs)
})
