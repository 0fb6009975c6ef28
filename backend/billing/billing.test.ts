/*
 * Runs subscription billing against one opened schema, with a clock and a payment gateway that the
 * cases control. A case subscribes a company, lets rounds of collectSubscriptions pass at chosen
 * moments, and compares what the gateway was asked with the runs and invoices that stateOf reads
 * back. The rounds of a case build on each other, so their order and dates matter. The cases share
 * the database, the Build plan and the add-on prices; subscriptions are removed before each case,
 * while companies and branches stay.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import type { Database } from '../db/database'
import { insert, openSchema, value } from '../schema/openSchema'
import { collectSubscriptions } from './collect'
import type { Charge, Gateway, Outcome } from './gateway'

let db: Database
let build: string
beforeAll(async () => {
  db = await openSchema()
  build = await insert(db, 'subscription_plans', {
    name: 'Build',
    monthly_price: 1499,
    yearly_price: 14_990,
    max_terminals_per_store: 3,
  })
  // The bill picks these two up by their addon_type: 199 for a terminal beyond the plan's three in
  // a store, 149 for a kitchen screen.
  await insert(db, 'subscription_addons', { name: 'Till', addon_type: 'terminal', monthly_price: 199 })
  await insert(db, 'subscription_addons', { name: 'Screen', addon_type: 'kds', monthly_price: 149 })
  // Subscriptions due before this day are left alone. The case with a date of 2026-11-30 relies on
  // it.
  await db.query(`update platform_settings set billing_from = '2026-12-01'`)
})
// Else the bills of one case would be charged in the next.
beforeEach(async () => void (await db.query('delete from tenant_subscriptions')))
afterAll(() => db.close())

const rows = async <Row>(text: string, ...params: unknown[]) => (await db.query<Row>(text, params)).rows

/** A branch comes with its first till. */
async function openStore(customer_id: string, tills: number, row = {}): Promise<string> {
  const id = await insert(db, 'branches', { customer_id, name: 'Store', code: crypto.randomUUID(), ...row })
  // Counting starts at 2 because the branch already has one till: asking for 4 inserts T2, T3 and
  // T4.
  for (let till = 2; till <= tills; till++) {
    await insert(db, 'terminals', { branch_id: id, terminal_code: `T${till}` })
  }
  return id
}

/** Pays by a card that is known, from Friday 1 January 2027. */
async function subscribe(row = {}): Promise<{ company: string; id: string }> {
  const company = await insert(db, 'customers', { name: 'Shop', code: crypto.randomUUID().slice(0, 8) })
  await db.query(
    `update debtor_billing_profiles set payfast_token = 'card', payfast_token_active = true where tenant_id = $1`,
    [company],
  )
  const id = await insert(db, 'tenant_subscriptions', {
    tenant_id: company,
    plan_id: build,
    status: 'active',
    next_billing_date: '2027-01-01',
    ...row,
  })
  return { company, id }
}

/** Says what it was told to, and notes whom it charged. */
function gatewayThat(...outcomes: (Outcome | 'no answer')[]) {
  // Keyed by reference, so a second charge for the same bill would overwrite the first here. The
  // length of asked is what proves that nobody was charged twice.
  const paid = new Map<string, number>()
  const asked: Charge[] = []
  const gateway: Gateway = {
    async charge(charge) {
      asked.push(charge)
      // Once the scripted outcomes are used up, a charge succeeds. A try too many would therefore
      // show up as a paid bill as well as in asked.
      const outcome = outcomes.shift() ?? { state: 'paid' }
      // With 'no answer' the money is noted before the error is thrown, so the caller sees a
      // failure while a later find says paid.
      if (outcome === 'no answer' || outcome.state === 'paid') paid.set(charge.reference, charge.amount)
      if (outcome === 'no answer') throw new Error('No answer')
      return outcome
    },
    find: async (reference) => ({ state: paid.has(reference) ? 'paid' : 'none' }),
  }
  return { gateway, paid, asked }
}

/**
 * The gateway is passed in, so the default that reads the settings is not evaluated and an empty
 * setting function is enough.
 */
const collect = (now: string, gateway: Gateway) =>
  collectSubscriptions(db, () => undefined, { now: new Date(now), gateway })

/**
 * Without rows json_agg gives null, not an empty list, so runs: null means that no bill has been
 * opened yet. The date is read as text to keep time zones out of the comparison.
 */
const stateOf = async (id: string) =>
  (
    await rows<Record<string, unknown>>(
      `select status, next_billing_date::text as next,
         (select json_agg(status order by billing_date) from subscription_billing_runs where tenant_subscription_id = s.id) as runs,
         (select json_agg(document_type || ' ' || status order by document_type)
          from subscription_invoices where tenant_subscription_id = s.id) as papers
       from tenant_subscriptions s where id = $1`,
      id,
    )
  )[0]

it('adds up what the price list promises, for each store by itself', async () => {
  const { company, id } = await subscribe()
  const first = await openStore(company, 3)
  await openStore(company, 4)
  // Neither where things are tried out, nor where nobody sells any more.
  await openStore(company, 9, { is_sandbox: true })
  await openStore(company, 9, { is_active: false })
  // Each value gets two days added: two screens have a token that is still valid, the third one's
  // ran out 38 days ago and must not be billed.
  for (const used of ['now()', 'now()', `now() - interval '40 days'`]) {
    const station = await insert(db, 'kitchen_stations', { branch_id: first, name: 'Grill' })
    await db.query(
      `update kitchen_stations set kds_token_expires_at = ${used} + interval '2 days' where id = $1`,
      [station],
    )
  }
  const addon = await insert(db, 'subscription_addons', {
    name: 'App',
    addon_type: 'module',
    monthly_price: 399,
  })
  await insert(db, 'tenant_subscription_addons', {
    tenant_subscription_id: id,
    addon_id: addon,
    branch_id: first,
  })
  // Changes stay in the row from one call to the next. The last amounts below are still yearly
  // because an earlier call set the cycle.
  const bill = async (change: string) => {
    await db.query(`update tenant_subscriptions set ${change} where id = $1`, [id])
    return value(db, 'select internal.subscription_bill($1)', id)
  }
  // The base is charged once for both stores. The second store's fourth till is the one extra:
  // 1499 + 199 + 298 + 399 = 2395, and 15% VAT on that is 359.25.
  expect(await bill('discount_percent = 0')).toMatchObject({
    lines: [
      { label: 'Base: Build', amount: 1499 },
      { label: '1 extra terminal', how: '1 × R199', amount: 199 },
      { label: '2 KDS screens', amount: 298 },
      { label: 'Add-ons', how: '1 branch activation', amount: 399 },
    ],
    subtotal: 2395,
    discount: 0,
    vat: 359.25,
    total: 2754.25,
  })
  // The percentage comes off the net price, the fixed amount includes VAT: 479 + 50 / 1.15 =
  // 522.48. VAT is then taken on the remaining 1872.52.
  expect(await bill('discount_percent = 20, discount_amount = 50')).toMatchObject({
    subtotal: 2395,
    discount: 522.48,
    vat: 280.88,
    total: 2153.4,
  })
  // Only the plan gives two months away.
  expect(await bill(`discount_percent = 0, discount_amount = 0, billing_cycle = 'yearly'`)).toMatchObject({
    total: 29_603.3,
  })
  // An agreed price includes VAT, so 11 500 becomes a net 10 000. A discount larger than the bill
  // stops at zero instead of leaving a negative total.
  expect(await bill('price_override_yearly = 11500, discount_amount = 99999')).toMatchObject({
    lines: [{ how: 'Your agreed price', amount: 10_000 }, {}, {}, {}],
    total: 0,
    vat: 0,
  })
  await expect(bill('discount_percent = 150')).rejects.toThrow('discount_percent')
})

it('charges once, though the answer is lost, the job is killed and others start', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { company, id } = await subscribe()
  const { gateway, paid, asked } = gatewayThat('no answer')
  // At UTC+2 the 25th begins at 22:00Z, seven days before the due date. One minute earlier the
  // bill must not be open yet.
  await collect('2026-12-24T21:59Z', gateway)
  expect(await stateOf(id)).toMatchObject({ runs: null })
  await collect('2026-12-24T22:00Z', gateway)
  expect(await stateOf(id)).toMatchObject({ runs: ['pending'], papers: ['proforma issued'] })
  // What was given back since then isn't paid for, and nobody is charged at night.
  await openStore(company, 4)
  // Leaves the new store with three tills, which the plan covers, so the charge is 1499 × 1.15 =
  // 1723.85.
  await db.query(`update terminals set is_active = false where terminal_code = 'T4'`)
  await collect('2027-01-01T03:59Z', gateway)
  expect(asked).toEqual([])
  // The first pair charges and gets no answer. The pair ten minutes later finds the payment
  // through find and settles the bill without charging again.
  await Promise.all([collect('2027-01-01T04:00Z', gateway), collect('2027-01-01T04:00Z', gateway)])
  await Promise.all([collect('2027-01-01T04:10Z', gateway), collect('2027-01-01T04:10Z', gateway)])
  expect(asked).toMatchObject([{ amount: 1723.85, means: 'card', token: 'card' }])
  expect([...paid.values()]).toEqual([1723.85])
  expect(await stateOf(id)).toEqual({
    status: 'active',
    next: '2027-01-31',
    runs: ['paid'],
    papers: ['proforma paid', 'tax_invoice paid'],
  })
})

it('tries three times, and no more once the money has come another way', async () => {
  const refused: Outcome = { state: 'refused', reason: 'Insufficient funds' }
  const { gateway, asked } = gatewayThat(refused, refused)
  const { id } = await subscribe()
  await collect('2027-01-01T04:00Z', gateway)
  // The second try comes two days after the first, so this round asks nobody.
  await collect('2027-01-02T04:00Z', gateway)
  await collect('2027-01-03T04:00Z', gateway)
  expect(asked).toHaveLength(2)
  expect(await rows('select retry_count, resolved_at from subscription_failed_charges')).toEqual([
    { retry_count: 1, resolved_at: null },
  ])
  expect(await stateOf(id)).toMatchObject({ status: 'past_due', runs: ['failed'] })
  const confirm = () => value(db, 'select confirm_subscription_payment($1)', id)
  // Of two confirmations at once only one takes effect; the other finds nothing left to confirm.
  expect(await Promise.all([confirm(), confirm()])).toEqual([true, false])
  await collect('2027-01-05T04:00Z', gateway)
  expect(asked).toHaveLength(2)
  expect(await stateOf(id)).toMatchObject({ status: 'active', runs: ['manual_confirmed'] })
})

it('keeps the card that was entered last, whatever the gateway repeats', async () => {
  const { company, id } = await subscribe({ next_billing_date: '2027-03-01' })
  // Hands back the notice itself, so that a case can send the same one again later.
  const enterCard = async (token: string) => {
    const [{ reference }] = (await rows<{ reference: string }>(
      `select internal.open_checkout($1) ->> 'reference' as reference`,
      id,
    )) as [{ reference: string }]
    const notice = () => value(db, 'select internal.take_payment($1, 0, $2)', reference, token)
    expect(await notice()).toBe(true)
    return notice
  }
  const repeatFirst = await enterCard('stolen')
  await enterCard('new')
  // The repeated notice is still accepted, but it must not bring the older card back.
  expect(await repeatFirst()).toBe(true)
  expect(
    await value(db, 'select payfast_token from debtor_billing_profiles where tenant_id = $1', company),
  ).toBe('new')
})

it('marks who doesn’t pay on a working day only, and charges nobody who has given notice', async () => {
  const { gateway, asked } = gatewayThat()
  // By transfer: both places say so.
  const late = await subscribe({ next_billing_date: '2027-01-04', payment_method: 'manual' })
  expect(
    await value(db, 'select payment_method from debtor_billing_profiles where tenant_id = $1', late.company),
  ).toBe('manual')
  const leaving = await subscribe({ next_billing_date: '2027-01-10' })
  await collect('2027-01-04T04:00Z', gateway)
  expect(await stateOf(late.id)).toMatchObject({ status: 'past_due', papers: ['proforma issued'] })
  await db.query(
    `update tenant_subscriptions set cancellation_requested_at = now(), cancellation_effective_date = '2027-01-29'
     where id = $1`,
    [leaving.id],
  )
  // No round has run since the notice was given: the update itself cancels the open bill and its
  // proforma.
  expect(await stateOf(leaving.id)).toMatchObject({ runs: ['cancelled'], papers: ['proforma cancelled'] })
  await db.query(`update customers set contact_email = 'late@example.co.za' where id = $1`, [late.company])
  // The days of grace end on a Saturday.
  await collect('2027-01-10T12:00Z', gateway)
  // This is a Sunday, so the suspension waits until Monday the 11th.
  expect(await stateOf(late.id)).toMatchObject({ status: 'past_due' })
  await collect('2027-01-11T04:00Z', gateway)
  expect(await stateOf(late.id)).toMatchObject({ status: 'suspended' })
  const told = `select status from email_audit_log where tenant_id = $1 and template_name = 'subscription_suspended'`
  expect(await value(db, told, late.company)).toBe('sent')
  expect(await stateOf(leaving.id)).toMatchObject({ status: 'active' })
  await collect('2027-01-29T04:00Z', gateway)
  expect(await stateOf(leaving.id)).toMatchObject({ status: 'cancelled' })
  expect(asked).toEqual([])
})

it('moves a bill with its day, charges nothing older than the operator said, and takes no second subscription', async () => {
  const { gateway, asked } = gatewayThat()
  const moved = await subscribe({ next_billing_date: '2027-03-01' })
  await subscribe({ next_billing_date: '2026-11-30' })
  await collect('2027-02-25T04:00Z', gateway)
  await db.query(`update tenant_subscriptions set next_billing_date = '2027-03-08' where id = $1`, [moved.id])
  await collect('2027-03-02T04:00Z', gateway)
  // The bill was opened for 1 March. Had it kept that day, this round would have charged it.
  expect(asked).toEqual([])
  expect(await stateOf(moved.id)).toMatchObject({ runs: ['pending'], papers: ['proforma issued'] })
  await collect('2027-03-08T04:00Z', gateway)
  expect(await stateOf(moved.id)).toMatchObject({ runs: ['paid'], next: '2027-04-07' })
  await expect(
    db.query(`update tenant_subscriptions set next_billing_date = '2027-03-08' where id = $1`, [moved.id]),
  ).rejects.toThrow('paid already')
  await expect(insert(db, 'tenant_subscriptions', { tenant_id: moved.company })).rejects.toThrow('one_live')
})

it('tries anew on another day after an operator had ended the tries, and shows what fails then', async () => {
  const refused: Outcome = { state: 'refused', reason: 'Insufficient funds' }
  const { gateway, asked } = gatewayThat(refused, refused)
  const { id } = await subscribe()
  const openCharges = () =>
    value(db, 'select count(*)::int from subscription_failed_charges where resolved_at is null')
  await collect('2027-01-01T04:00Z', gateway)
  await db.query('update subscription_failed_charges set resolved_at = now()')
  await collect('2027-01-03T04:00Z', gateway)
  expect(asked).toHaveLength(1)
  await db.query(`update tenant_subscriptions set next_billing_date = '2027-02-01' where id = $1`, [id])
  await collect('2027-02-01T04:00Z', gateway)
  expect(await openCharges()).toBe(1)
  await collect('2027-02-03T04:00Z', gateway)
  expect(asked).toHaveLength(3)
  // A single run is left, so the bill moved to February instead of a second one being opened.
  expect(await stateOf(id)).toMatchObject({ status: 'active', runs: ['paid'] })
})

it('collects nothing for a plan whose price isn’t agreed yet, and goes on once it is', async () => {
  const { gateway, asked } = gatewayThat()
  const { id } = await subscribe()
  const custom = await insert(db, 'subscription_plans', { name: 'Enterprise' })
  await collect('2026-12-25T04:00Z', gateway)
  await db.query('update tenant_subscriptions set plan_id = $2 where id = $1', [id, custom])
  await collect('2027-01-01T04:00Z', gateway)
  expect(asked).toEqual([])
  expect(await stateOf(id)).toMatchObject({ runs: ['cancelled'], papers: ['proforma cancelled'] })
  await db.query('update tenant_subscriptions set price_override_monthly = 5000 where id = $1', [id])
  await collect('2027-01-02T04:00Z', gateway)
  // The agreed 5000 is charged as it stands, since it already includes VAT.
  expect(asked).toMatchObject([{ amount: 5000 }])
  expect(await stateOf(id)).toMatchObject({ runs: ['paid'], papers: ['proforma paid', 'tax_invoice paid'] })
})

it('goes by the day of a debit order from month to month', async () => {
  const { gateway, asked } = gatewayThat()
  const { company, id } = await subscribe({ next_billing_date: '2027-01-20', payment_method: 'debit_order' })
  await db.query(
    'update debtor_billing_profiles set debit_order_day = 31, debit_order_active = true where tenant_id = $1',
    [company],
  )
  await collect('2027-01-20T04:00Z', gateway)
  // The 20th passes without a charge because the debit order runs on the 31st.
  expect(await stateOf(id)).toMatchObject({ runs: ['pending'], next: '2027-01-20' })
  await collect('2027-01-31T04:00Z', gateway)
  expect(asked).toMatchObject([{ means: 'debit order' }])
  // February has no 31st, so its last day is taken. Counting 30 days would have given 2 March.
  expect(await stateOf(id)).toMatchObject({ runs: ['paid'], next: '2027-02-28' })
})
