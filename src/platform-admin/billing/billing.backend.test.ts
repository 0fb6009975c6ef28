import { afterAll, expect, it, vi } from 'vitest'
import { insert, value } from '../../../backend/schema/openSchema'
import { clientFor, newPerson, startTestBackend } from '../../../backend/testing'
import { agreementFigures, saveAgreement } from './agreements/agreements'
import { neverCharged, saveDueDay, savePricing, setBillingStart } from './companies/companySubscriptions'
import { savePlan } from './plans/plans'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
const { db } = backend.context
core.backendClient = await clientFor(backend, await newPerson(backend, 'global_admin'))
afterAll(() => backend.close())

const company = () => insert(db, 'customers', { name: 'Karoo Coffee' })
const change = <Values extends object>(id: string, changes: Values, isNew = false) => ({
  id,
  isNew,
  values: changes,
  changes,
  seen: {},
})

it('sums more agreements than one reply holds, each by the month', async () => {
  const before = await agreementFigures.queryFn()
  const customer_id = await company()
  await db.query(
    `insert into platform_subscriptions (customer_id, amount, billing_cycle, status)
     select $1, amount, cycle, status from generate_series(1, 400), (values
       (300, 'quarterly', 'active'), (1200, 'annually', 'active'), (50, 'monthly', 'active'),
       (900, 'monthly', 'suspended'), (900, 'monthly', 'cancelled')) as agreement (amount, cycle, status)`,
    [customer_id],
  )
  const after = await agreementFigures.queryFn()
  expect(after).toEqual({
    monthly: before.monthly + 100_000,
    yearly: before.yearly + 1_200_000,
    active: before.active + 1200,
    cancelled: before.cancelled + 400,
  })
})

it('makes an agreement due again on its day, once the period is paid', async () => {
  const { id } = await saveAgreement(
    change(crypto.randomUUID(), { customer_id: await company(), amount: 100 }, true),
  )
  const due = () => value(db, 'select next_billing_date::text from platform_subscriptions where id = $1', id)
  expect(await due()).toBe(
    await value(db, `select (internal.day_of(now()) + interval '1 month')::date::text`),
  )

  // Begun half past midnight on the 31st, while it was the 30th in London.
  const created_at = '2027-01-30T22:30:00Z'
  const month = await insert(db, 'platform_subscriptions', { customer_id: await company(), created_at })
  const dayAfter = async (now: string) => {
    await db.query('select internal.move_paid_agreements($1)', [now])
    return value(db, 'select next_billing_date::text from platform_subscriptions where id = $1', month)
  }
  expect(await dayAfter('2027-02-28T10:00:00Z')).toBe('2027-02-28')
  await insert(db, 'payment_transactions', { subscription_id: month, billing_date: '2027-02-28' })
  expect(await dayAfter('2027-02-28T10:00:00Z')).toBe('2027-02-28')
  await db.query(`update payment_transactions set status = 'complete' where subscription_id = $1`, [month])
  expect(await dayAfter('2027-02-27T10:00:00Z')).toBe('2027-02-28')
  expect(await dayAfter('2027-02-28T10:00:00Z')).toBe('2027-03-31')
  expect(await dayAfter('2027-04-30T10:00:00Z')).toBe('2027-03-31')
})

it('keeps a plan without a price from becoming free, and names it by itself', async () => {
  const save = (values: Partial<Parameters<typeof savePlan>[0]['values']>, id: string, isNew = false) =>
    savePlan(change(id, values as Parameters<typeof savePlan>[0]['values'], isNew))
  const id = crypto.randomUUID()
  const made = await save({ name: 'Gold  Plan', slug: '', monthly_price: null, yearly_price: null }, id, true)
  expect(made).toMatchObject({ slug: 'gold_plan', monthly_price: null, yearly_price: null })
  expect(await save({ name: 'Platinum', slug: '' }, id)).toMatchObject({
    slug: 'platinum',
    monthly_price: null,
  })
})

it("changes a company's terms, and marks what fell due before billing began", async () => {
  const tenant_id = await company()
  const id = await insert(db, 'tenant_subscriptions', {
    tenant_id,
    status: 'active',
    next_billing_date: '2027-01-10',
    discount_percent: 10,
    price_override_monthly: 500,
  })
  const terms = { discount_percent: null, price_override_monthly: null, payment_method: 'manual' }
  const pricing = change(id, terms as unknown as Parameters<typeof savePricing>[0]['values'])
  expect(await savePricing(pricing)).toMatchObject({
    discount_percent: 0,
    price_override_monthly: null,
    payment_method: 'manual',
  })
  await expect(savePricing({ ...pricing, changes: { discount_percent: 150 } })).rejects.toThrow()

  const before = await neverCharged.queryFn()
  await setBillingStart('2027-02-01')
  const left = await neverCharged.queryFn()
  expect(left).toBeGreaterThan(before)
  const moved = await saveDueDay(change(id, { next_billing_date: '2027-03-31' }))
  expect(moved).toMatchObject({
    next_billing_date: '2027-03-31',
    current_period_end: '2027-03-30T22:00:00+00:00',
  })
  expect(await neverCharged.queryFn()).toBe(left - 1)
})
