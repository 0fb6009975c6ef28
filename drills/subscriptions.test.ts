/*
 * Plays a seeded random history of subscription billing against one database and an in-memory
 * gateway, then compares the books of the two. On each simulated day the collector runs at three
 * hours, sometimes twice at once, and after each run every company that has joined may do one
 * random deed. The simulated clock is handed to the collector and to the bank alike, so that
 * charges and notices can be compared by time. Twenty more hourly runs without deeds follow the
 * last day, and only then are the remaining papers mailed and the final checks made.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { collectSubscriptions } from '../backend/billing/collect'
import type { Charge, Gateway, Outcome } from '../backend/billing/gateway'
import { mailBillPapers } from '../backend/billing/mailPapers'
import { takeNotice } from '../backend/billing/takeNotice'
import type { Database } from '../backend/db/database'
import { insert, openSchema } from '../backend/schema/openSchema'
import { type Random, randomFrom } from './random'
import { isLong, seedsToPlay } from './settings'

/*
 * Companies join, grow, shrink, change how they pay, pay by themselves on the payment page and give notice, while the gateway
 * refuses, hangs, loses answers and tells of payments twice, and operators confirm what they saw on the bank's statement. At
 * the end every period was paid once at most, the money is where the bills say, each invoice was mailed once, and nobody paid
 * after he had given notice.
 */

const SEEDS = seedsToPlay(2)
/**
 * An upper limit, reached bit by bit: one company joins on a day with a chance of 0.4, so twelve
 * are in after about 30 of the 150 days.
 */
const COMPANIES = isLong ? 50 : 12
const DAYS = isLong ? 365 : 150
const DAY_MS = 86_400_000

let db: Database
beforeAll(async () => {
  db = await openSchema()
})
afterAll(() => db.close())

const rows = async <Row = Record<string, string>>(text: string, ...params: unknown[]) =>
  (await db.query<Row>(text, params)).rows

/**
 * The map keeps the latest outcome of each reference, the list one entry for each time money
 * moved. The test compares both with what the database believes.
 */
class Bank implements Gateway {
  readonly payments = new Map<string, Outcome & { amount: number }>()
  readonly charged: { reference: string; tenantId?: string; at: number }[] = []
  /**
   * Simulated time in milliseconds. The test must set it before each collection, as take stamps it
   * on the charge and settled compares it with the time of a notice.
   */
  now = 0

  constructor(private readonly random: Random) {}

  /**
   * The first draw loses the question before anything is booked, the last one loses the answer
   * after it. The caller sees an error either way and has to ask find which it was. Of 1000 new
   * charges about 100 never arrive and 720 are paid, and some 108 of those paid are still reported
   * as an error.
   */
  async charge({ reference, amount, tenantId }: Charge): Promise<Outcome> {
    if (this.random.chance(0.1)) throw new Error('The question was lost')
    const outcome = this.take(reference, amount, this.random.chance(0.8), tenantId)
    if (this.random.chance(0.15)) throw new Error('The answer was lost')
    return outcome
  }

  /**
   * The state 'none' is a firm answer: no such reference was ever booked. An error here tells
   * nothing about the payment.
   */
  async find(reference: string): Promise<Outcome> {
    if (this.random.chance(0.1)) throw new Error('No answer')
    return this.payments.get(reference) ?? { state: 'none' }
  }

  /**
   * A paid reference is final: a second attempt gets the first outcome back and moves no money. A
   * refused one is overwritten, so a retry under the same reference can still succeed.
   */
  take(reference: string, amount: number, isPaid: boolean, tenantId?: string): Outcome {
    const known = this.payments.get(reference)
    if (known?.state === 'paid') return known
    const outcome = { state: isPaid ? ('paid' as const) : ('refused' as const), amount }
    this.payments.set(reference, outcome)
    if (isPaid) this.charged.push({ reference, tenantId, at: this.now })
    return outcome
  }
}

async function join(random: Random, plans: string[], day: string): Promise<string> {
  const company = await insert(db, 'customers', {
    name: 'Drill',
    code: randomUUID().slice(0, 6),
    contact_email: 'drill@shop.test',
  })
  await insert(db, 'branches', { customer_id: company, name: 'Store', code: randomUUID() })
  // This changes a profile and creates none. It counts on a row that came into being with the
  // customer; without one it would match nothing and raise no error.
  await db.query(
    `update debtor_billing_profiles set payment_method = $2, payfast_token = 'card', payfast_token_active = true,
       debit_order_active = true, debit_order_day = $3 where tenant_id = $1`,
    [company, random.pick(['payfast', 'payfast', 'debit_order', 'manual']), 1 + random.upTo(31)],
  )
  return insert(db, 'tenant_subscriptions', {
    tenant_id: company,
    plan_id: random.pick(plans),
    billing_cycle: random.chance(0.1) ? 'yearly' : 'monthly',
    next_billing_date: day,
  })
}

/**
 * One draw picks one deed at most, by rising limits: 7 adds a terminal, 8 gives notice, 12
 * postpones the bill, 13 to 39 confirm a payment, 40 to 59 pay by hand, and from 60 on nothing
 * happens.
 */
async function live(random: Random, bank: Bank, id: string, plans: string[], now: string): Promise<void> {
  // The id takes $1, so the values of a change are numbered from $2. Cancelled subscriptions are
  // passed over silently.
  const set = (change: string, ...more: unknown[]) =>
    db.query(`update tenant_subscriptions set ${change} where id = $1 and status <> 'cancelled'`, [
      id,
      ...more,
    ])
  const deed = random.upTo(400)
  if (deed < 3) await set('plan_id = $2', random.pick(plans))
  else if (deed < 6) await set('payment_method = $2', random.pick(['payfast', 'debit_order', 'manual']))
  else if (deed < 8) {
    await db.query(
      `insert into terminals (branch_id, terminal_code) select id, $2 from branches
       where customer_id = (select tenant_id from tenant_subscriptions where id = $1)`,
      [id, randomUUID()],
    )
  } else if (deed < 9) {
    // Both dates keep their first value, so a second notice changes nothing and settled measures
    // against the earliest one. The end lies 28 days after the notice.
    await set(
      `cancellation_requested_at = coalesce(cancellation_requested_at, $2),
      cancellation_effective_date = coalesce(cancellation_effective_date, internal.day_of($2) + 28)`,
      now,
    )
  } else if (deed < 11) {
    await db.query(
      'update subscription_failed_charges set resolved_at = $2 where tenant_subscription_id = $1 and resolved_at is null',
      [id, now],
    )
  } else if (deed < 13) {
    // Counts from the later of the due date and today: a bill due on the 10th and put off on the
    // 12th moves to the 15th, one due on the 20th to the 23rd.
    await set('next_billing_date = greatest(next_billing_date, internal.day_of($2)) + 3', now).catch(
      isBeingPaid,
    )
  } else if (deed < 40) await confirm(id)
  else if (deed < 60) await payByHand(random, bank, id, now)
}

/** Operators are sent away while the gateway is being asked. */
const isBeingPaid = (error: Error) => expect(error.message).toContain('being paid just now')

/** An operator has seen the money on the statement. */
const confirm = (id: string) => db.query('select confirm_subscription_payment($1)', [id]).catch(isBeingPaid)

/** Somebody pays on the payment page, or closes it. The gateway may tell of it late, twice or never. */
async function payByHand(random: Random, bank: Bank, id: string, now: string): Promise<void> {
  const [row] = await rows<{ checkout: { reference: string; amount: number } | null }>(
    `select internal.open_checkout(id, $2) as checkout from tenant_subscriptions where id = $1 and status <> 'cancelled'`,
    id,
    now,
  )
  const checkout = row?.checkout
  // No row for a cancelled subscription, no checkout and an amount of zero all end here, as does
  // the customer who closes the page.
  if (!checkout?.amount || random.chance(0.3)) return
  bank.take(checkout.reference, checkout.amount, true)
  // With a draw of 0 the bank has the money and nobody has told the database. Repeated notices
  // carry the same reference and must be accepted just like the first.
  for (let told = random.upTo(3); told > 0; told--) expect(await takeNotice(db, checkout)).toBe(true)
}

const mail = () => mailBillPapers(db, () => undefined)

async function settled(bank: Bank): Promise<void> {
  const paid = await rows(
    `select id, amount::float as amount, status from subscription_billing_runs where status in ('paid', 'manual_confirmed') and amount > 0`,
  )
  const atBank = [...bank.payments].filter(([, { state }]) => state === 'paid')
  expect(new Set(bank.charged.map(({ reference }) => reference)).size).toBe(bank.charged.length)
  // The id of a billing run is its reference at the bank. Comparing whole sorted lists catches a
  // payment without a run as well as a run without a payment. Runs confirmed by an operator are
  // left out, for their money never passed through this bank.
  expect(atBank.map(([id, { amount }]) => `${id} ${amount}`).sort()).toEqual(
    paid
      .filter(({ status }) => status === 'paid')
      .map(({ id, amount }) => `${id} ${amount}`)
      .sort(),
  )
  // Periods of one company follow each other.
  expect(
    await rows(
      `select a.id from subscription_billing_runs a join subscription_billing_runs b using (tenant_subscription_id)
       where a.id <> b.id and a.period_start < b.period_end and b.period_start < a.period_end`,
    ),
  ).toEqual([])
  // Between two conditions <> means that just one of them holds: paid without an invoice, or an
  // invoice without payment. The sums must agree too, as in 100 - 10 + 13.50 = 103.50.
  expect(
    await rows(
      `select run.id from subscription_billing_runs run
       left join subscription_invoices paper on billing_run_id = run.id and document_type = 'tax_invoice'
       where (run.status in ('paid', 'manual_confirmed') and run.amount > 0) <> (paper.id is not null) or paper.amount <> run.amount
         or paper.subtotal - paper.discount_amount + paper.tax_amount <> paper.amount`,
    ),
  ).toEqual([])
  // Nobody is forgotten: whoever owes something has an open bill.
  expect(
    await rows(
      `select id from internal.charged_subscriptions as charged
       where next_billing_date <= $1 and internal.subscription_bill(id) ->> 'total' is not null and not exists (
         select from subscription_billing_runs
         where tenant_subscription_id = charged.id and billing_date = next_billing_date and status in ('pending', 'failed'))`,
      new Date(bank.now).toISOString().slice(0, 10),
    ),
  ).toEqual([])
  // Everybody has got his invoice, once.
  expect(
    await rows(
      `select invoice_number from subscription_invoices where document_type = 'tax_invoice'
         and 1 <> (select count(*) from internal.outbox where position(invoice_number in subject) > 0)`,
    ),
  ).toEqual([])
  const notices = await rows<{ tenant_id: string; at: string }>(
    'select tenant_id, cancellation_requested_at as at from tenant_subscriptions where cancellation_requested_at is not null',
  )
  for (const { tenant_id, at } of notices) {
    // Strictly later, because the deeds of an hour follow its collection and carry the same time:
    // a charge at the very moment of the notice was made before it. Payments by hand have no
    // tenantId and so are not counted here.
    const late = bank.charged.filter((charge) => charge.tenantId === tenant_id && charge.at > Date.parse(at))
    expect(late).toEqual([])
  }
}

it.each(SEEDS)('charges each company once a period, whatever happens (seed %i)', async (seed) => {
  vi.spyOn(console, 'error').mockReturnValue()
  const random = randomFrom(seed)
  const bank = new Bank(random)
  // The database outlives a seed, and settled reads whole tables, so what the seed before has left
  // must go.
  await db.query('delete from subscription_invoices')
  await db.query('delete from tenant_subscriptions')
  await db.query(`update platform_settings set billing_from = '2027-01-01'`)
  // A free plan and one without a price are among them. The checks pass over bills of nothing and
  // bills without a total.
  const plans = await Promise.all(
    [0, 699, 1499, null].map((monthly_price) =>
      insert(db, 'subscription_plans', { name: 'Plan', monthly_price }),
    ),
  )
  const subscriptions: string[] = []
  for (let day = 0; day < DAYS; day++) {
    // Hours may run past the day: time(24 * 14) is two weeks on, so who joins on 1 January is
    // first billed on the 15th.
    const time = (hour: number) => new Date(Date.parse('2027-01-01') + day * DAY_MS + hour * 3_600_000)
    if (subscriptions.length < COMPANIES && random.chance(0.4)) {
      subscriptions.push(
        await join(
          random,
          plans,
          time(24 * 14)
            .toISOString()
            .slice(0, 10),
        ),
      )
    }
    for (const hour of [4, 5, 12]) {
      const now = time(hour)
      bank.now = now.getTime()
      const collect = () => collectSubscriptions(db, () => undefined, { now, gateway: bank })
      // Two collectors at once compete for the same bills, which must not lead to a second charge.
      await Promise.all(random.chance(0.2) ? [collect(), collect()] : [collect()])
      if (random.chance(0.1)) await Promise.all([mail(), mail()])
      for (const id of subscriptions) await live(random, bank, id, plans, now.toISOString())
    }
  }
  // What is still unknown gets known.
  for (let hour = 0; hour < 20; hour++) {
    const now = new Date(Date.parse('2027-01-01') + DAYS * DAY_MS + hour * 3_600_000)
    bank.now = now.getTime()
    await collectSubscriptions(db, () => undefined, { now, gateway: bank })
  }
  await mail()
  await settled(bank)
  // Guards against a run in which hardly anything happened, since most checks in settled also pass
  // on empty tables. Twelve companies need at least seven charges.
  expect(bank.charged.length).toBeGreaterThan(COMPANIES / 2)
})
