import { afterAll, expect, it, vi } from 'vitest'
import { askAboutPayments } from '../../../../backend/billing/agreementPayments'
import { sendNotice } from '../../../../backend/billing/standIn'
import { insert } from '../../../../backend/schema/openSchema'
import { clientFor, newPerson, startTestBackend } from '../../../../backend/testing'
import { outcomeOf, readPaymentForm, resolveCharge } from './payments'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend({
  settings: { CARD_CHECKOUT: 'practice', PAYMENT_GATEWAY_KEY: 'practice' },
})
vi.stubEnv('PAYMENT_GATEWAY_URL', `${backend.url}/functions/v1/practice-gateway`)
const { db, setting } = backend.context
const client = await clientFor(backend, await newPerson(backend, 'global_admin'))
core.backendClient = client
afterAll(() => backend.close())

async function agree(row = {}) {
  const customer_id = await insert(db, 'customers', { name: 'Karoo Coffee' })
  return insert(db, 'platform_subscriptions', { customer_id, plan_name: 'Support', amount: 1200.5, ...row })
}

/** What the payer presses on the gateway's page. */
async function answer(
  { payment_url, payment_data }: Awaited<ReturnType<typeof readPaymentForm>>,
  pressed: string,
) {
  const body = new URLSearchParams({ ...payment_data, answer: pressed })
  const reply = await fetch(payment_url, { method: 'POST', body, redirect: 'manual' })
  return new URL(reply.headers.get('location')!).searchParams
}

const stateOf = async (reference: string) =>
  (
    await client
      .from('online_payments')
      .select()
      .eq('transaction_reference', reference)
      .single()
      .throwOnError()
  ).data

it('takes one payment for a period of an agreement, however often somebody begins', async () => {
  const id = await agree()
  const [first, second] = await Promise.all([readPaymentForm(id), readPaymentForm(id)])
  const reference = first.payment_data.reference!
  expect(second.payment_data.reference).toBe(reference)
  expect(first.payment_data.amount).toBe('1200.50')
  // Anybody can type that he has paid.
  expect(await outcomeOf('success', reference)).toBe('pending')
  expect(await outcomeOf('success', crypto.randomUUID())).toBe('unknown')
  const back = await answer(first, 'cancel')
  expect(back.get('ref')).toBe(reference)
  expect(await outcomeOf(back.get('payment')!, back.get('ref'))).toBe('cancelled')

  // Somebody has the page open still.
  expect((await sendNotice(backend.url, { reference, amount: 1 }, 'practice')).status).toBe(409)
  expect((await answer(second, 'practice')).get('payment')).toBe('success')
  expect(await outcomeOf('success', reference)).toBe('complete')
  expect(await stateOf(reference)).toMatchObject({
    client: 'Karoo Coffee',
    plan: 'Support',
    amount: 1200.5,
    bank_name: 'Practice Bank',
    status: 'complete',
  })
  await expect(readPaymentForm(id)).rejects.toThrow('paid already')
  await expect(readPaymentForm(await agree({ status: 'cancelled' }))).rejects.toThrow('active')
})

it('asks what became of a payment whose payer has closed his browser', async () => {
  const [lost, left] = [await agree(), await agree()]
  const references: string[] = []
  for (const id of [lost, left]) references.push((await readPaymentForm(id)).payment_data.reference!)
  const gateway = {
    charge: vi.fn(),
    find: async (reference: string) =>
      reference === references[0] ? { state: 'paid' as const, amount: 1200.5 } : { state: 'none' as const },
  }
  const states = async (hours: number) => {
    const now = new Date(Date.now() + hours * 3_600_000)
    await askAboutPayments(db, setting, { now, gateway })
    return Promise.all(references.map(async (reference) => (await stateOf(reference)).status))
  }
  expect(await states(0)).toEqual(['pending', 'pending'])
  expect(await states(1)).toEqual(['complete', 'pending'])
  expect(await states(25)).toEqual(['complete', 'abandoned'])
  // He comes back after all: the gateway knows the payment by the same name.
  expect((await readPaymentForm(left)).payment_data.reference).toBe(references[1])
})

it('resolves a failed charge once, and leaves its bill open', async () => {
  const tenant_id = await insert(db, 'customers', { name: 'Karoo Bakery' })
  const tenant_subscription_id = await insert(db, 'tenant_subscriptions', { tenant_id, status: 'past_due' })
  await insert(db, 'subscription_failed_charges', { tenant_subscription_id, amount: 99, reason: 'Refused' })
  const read = async () =>
    (await client.from('open_failed_charges').select().eq('client', 'Karoo Bakery').throwOnError()).data
  const [charge] = await read()
  expect(charge).toMatchObject({ amount: 99, reason: 'Refused', retry_count: 0 })
  await resolveCharge({ id: charge!.id! })
  expect(await read()).toEqual([])
  await expect(resolveCharge({ id: charge!.id! })).rejects.toThrow('changed in the meantime')
  expect(
    (await db.query('select status from tenant_subscriptions where id = $1', [tenant_subscription_id])).rows,
  ).toEqual([{ status: 'past_due' }])
})
