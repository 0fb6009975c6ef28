import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { callServerFunction } from '@/core/serverFunctions'
import { sendNotice } from '../../../backend/billing/standIn'
import {
  type Backend,
  type Client,
  clientFor,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { readAiUsage, usageByTenant } from './aiUsage'
import {
  cancelSubscription,
  daysOfGrace,
  readActivations,
  readSubscription,
  switchAddon,
} from './subscription'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend({
    settings: { CARD_CHECKOUT: 'practice', PAYMENT_GATEWAY_KEY: 'practice' },
  })
})
afterAll(() => backend.close())

const query = async <Row>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

/** A company with a plan, and its owner in front of the page. */
async function subscribed(columns = "'active'") {
  const tenant = await newTenant(backend)
  core.backendClient = await clientFor(backend, tenant.people.customer_admin)
  const [row] = await query<{ id: string }>(
    `insert into tenant_subscriptions (tenant_id, status, plan_id)
     select $1, ${columns}, id from subscription_plans where slug = 'build' returning id`,
    [tenant.id],
  )
  return { tenant, id: row!.id }
}

const as = async (person: Tenant['people'][keyof Tenant['people']]) => {
  core.backendClient = await clientFor(backend, person)
}

it('switches an add-on on once for a branch, whoever presses, and off again', async () => {
  const { tenant, id } = await subscribed()
  const [addon] = await query<{ id: string }>('select id from subscription_addons limit 1')
  const choice = { subscriptionId: id, addonId: addon!.id, branchId: tenant.branchId }
  await Promise.all([switchAddon({ ...choice, on: true }), switchAddon({ ...choice, on: true })])
  expect(await readActivations(id)).toHaveLength(1)
  const client = core.backendClient as Client
  const [cheaper] = await query<{ id: string }>('select id from subscription_addons where id <> $1', [
    addon!.id,
  ])
  for (const change of [{ quantity: -50 }, { addon_id: cheaper!.id }, { created_at: '2030-01-01' }]) {
    const { error } = await client
      .from('tenant_subscription_addons')
      .update(change)
      .eq('tenant_subscription_id', id)
      .select('id')
    expect(error?.code, JSON.stringify(change)).toBe('42501')
  }

  await as(tenant.people.branch_manager)
  await expect(switchAddon({ ...choice, on: false })).rejects.toThrow('Nothing was changed')
  await as(tenant.people.customer_admin)
  // Whoever names an earlier day would have had it for nothing.
  const { data: off } = await client
    .from('tenant_subscription_addons')
    .update({ deactivated_at: '2020-01-01' })
    .eq('tenant_subscription_id', id)
    .select('created_at, deactivated_at')
    .single()
    .throwOnError()
  expect(off.deactivated_at! > off.created_at).toBe(true)
  expect(await readActivations(id)).toEqual([])
  await switchAddon({ ...choice, on: true })
  expect(await readActivations(id)).toHaveLength(1)
})

it('gives notice once, by the company’s administrator', async () => {
  const { tenant, id } = await subscribed()
  await as(tenant.people.branch_manager)
  await expect(cancelSubscription({ id, reason: '' })).rejects.toThrow('no right')
  await as(tenant.people.customer_admin)
  const { cancellation_effective_date: lastDay } = await cancelSubscription({ id, reason: ' Too dear ' })
  await query('update tenant_subscriptions set cancellation_requested_at = now() where id = $1', [id])
  expect(await cancelSubscription({ id, reason: 'again' })).toMatchObject({
    cancellation_effective_date: lastDay,
  })
  expect(await readSubscription(tenant.id)).toMatchObject({
    cancellation_effective_date: lastDay,
    cancellation_reason: 'Too dear',
    plan: { name: 'Build' },
  })
  // Three of the weekdays in between are holidays.
  const [due] = await query<{ day: string }>(
    `select internal.business_days_after('2026-12-11', 20)::text as day`,
  )
  expect(due).toEqual({ day: '2027-01-13' })
})

it('takes what is owed by card, once, and lets the service go on', async () => {
  const { tenant, id } = await subscribed("'suspended'")
  const client = core.backendClient as Client
  const checkout = () =>
    client.functions.invoke('payfast-create-subscription', { body: { tenant_subscription_id: id } })
  // With nothing on record a card alone must not bring the service back.
  expect((await checkout()).data).toMatchObject({ error: expect.stringContaining('No unpaid bill') })
  await query(
    `insert into subscription_billing_runs (tenant_subscription_id, billing_date, amount, bill, status)
     select $1, '2026-12-01', 170.5, internal.subscription_bill($1), 'failed'`,
    [id],
  )
  const { data } = await checkout()
  expect(data.payment_data).toMatchObject({ amount: '170.50' })
  const send = (answer: object) =>
    fetch(data.payment_url, {
      method: 'POST',
      body: new URLSearchParams({ ...data.payment_data, ...answer }),
      redirect: 'manual',
    })
  expect(await (await send({})).text()).toContain('170.50')
  expect((await send({ amount: '0.01', answer: 'practice' })).status).toBe(400)
  const { reference } = data.payment_data
  const result = () => callServerFunction('checkout-result', { reference })
  const cancelled = await send({ answer: 'cancel' })
  expect(cancelled.headers.get('location')).toContain(`/billing/cancelled?ref=${reference}`)
  expect(await result()).toMatchObject({ state: 'open' })
  const forged = await fetch(`${backend.url}/functions/v1/payment-notice`, {
    method: 'POST',
    headers: { 'x-signature': 'ab'.repeat(32) },
    body: JSON.stringify({ reference, amount: 170.5 }),
  })
  expect(forged.status).toBe(401)
  expect(await readSubscription(tenant.id)).toMatchObject({ status: 'suspended' })
  await send({ answer: 'practice' })
  expect(await result()).toMatchObject({ state: 'paid', amount: 170.5 })
  await as(tenant.people.branch_manager)
  expect(await result()).toMatchObject({ state: 'unknown' })
  core.backendClient = client
  const paid = await readSubscription(tenant.id)
  expect(paid).toMatchObject({ status: 'active', suspended_at: null, payment_method: 'payfast' })
  expect((await send({ answer: 'practice' })).status).toBe(303)
  // Of the amount of another payment nothing is settled; told twice, it is settled once.
  for (const [amount, status] of [
    [170, 409],
    [170.5, 200],
  ]) {
    const told = await sendNotice(backend.url, { reference, amount: amount! }, 'practice')
    expect(told.status).toBe(status)
  }
  expect(await readSubscription(tenant.id)).toEqual(paid)
})

it('adds up what was asked of the assistants, and tells a company of its own alone', async () => {
  const { tenant } = await subscribed()
  await query(
    `insert into subscription_usage_logs (tenant_id, metric, feature, count, recorded_at) values
     ($1, 'ai_call', 'ocr-menu', 2, now()), ($1, 'ai_call', 'ocr-menu', null, now()),
     ($1, 'ai_call', 'ocr-menu', 1, now() - interval '29 days'),
     ($1, 'ai_call', 'ocr-menu', 9, now() - interval '31 days'),
     ($1, 'ai_call', null, 1, now()), ($1, 'sms', null, 1, now())`,
    [tenant.id],
  )
  const usage = await readAiUsage()
  expect(usage).toMatchObject([
    { feature: 'ocr-menu', calls: 3, units: 4 },
    { feature: 'unknown', calls: 1, units: 1 },
  ])
  expect(usageByTenant(usage)).toMatchObject([{ calls: 4, units: 5, topFeature: 'ocr-menu (4)' }])
  await as(tenant.people.branch_manager)
  expect(await readAiUsage(tenant.id)).toEqual([])
})

it.each([
  ['2027-01-04T12:00:00Z', 3],
  ['2026-12-30T12:00:00Z', 0],
  [null, 5],
])('leaves time to pay until %s', (deadline, days) => {
  expect(daysOfGrace(deadline, new Date('2027-01-01T20:00:00Z'))).toBe(days)
})
