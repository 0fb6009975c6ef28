/*
 * Plays seeded trading days on a test backend and compares the money as seen by the tills, the
 * journal and the reports. `openCompany` builds the stores; in the day loop tills sell through
 * `sell` while `correct` and `changeProduct` alter what is on record. What a till took is noted in
 * its store's `taken` at the moment of sale, and `expectAgreement` later holds reports and books
 * against it. For that the tills must first be online with their queues sent and late sales
 * settled. `mailReports` comes last, as it kills and revives the `backend` that everything here
 * shares.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { readReport } from '@/reports/report/readReport'
import type { AnyReport, AskReport, Report } from '@/reports/report/report'
import { PRODUCT_PERFORMANCE, SALES_CATEGORIES } from '@/reports/sales/goodsSold'
import { MONTHLY_FINANCE } from '@/reports/sales/monthlyFinance'
import { MONTHLY_OVERVIEW } from '@/reports/sales/monthlyOverview'
import { PAYMENT_MIX } from '@/reports/sales/paymentMix'
import { SALES_PER_HOUR } from '@/reports/sales/staffHours'
import { TENDER_REPORT } from '@/reports/sales/tendersByDay'
import { DAYPART, HOURLY_SALES } from '@/reports/sales/timeOfDay'
import { VAT_DETAIL } from '@/reports/sales/vatDetail'
import { STAFF_PERFORMANCE } from '@/reports/staff/people'
import { BRANCH_PERFORMANCE } from '@/reports/stores/branchFigures'
import { roundCents } from '@/shared/money'
import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { asker, newSale } from '../backend/functions/sync-terminal-data/fixtures'
import { sendDueReports } from '../backend/reportMails/sendDueReports'
import { type Client, clientFor, newTenant, type Tenant, trustDevice } from '../backend/testing'
import { type MortalBackend, startMortalBackend } from './mortalBackend'
import { type Random, randomFrom } from './random'
import { hushApplication, MOST_MS, seedsToPlay } from './settings'
import {
  at,
  closeDay,
  payOut,
  type Shift,
  type Shop,
  send,
  settleLateSales,
  type Till,
  trade,
} from './tillDays'

/*
 * Two companies with three stores trade around the end of a month. Tills lose their line, days are closed without them, sales
 * are voided, refunded and corrected, and products change their price, cost, VAT and category. In the end every report says
 * the same of any days and stores, and so do the books. The backend dies while it mails them: each reaches everybody once.
 */
const SEEDS = seedsToPlay(2)
/**
 * Days of trading. `first` lies DAYS / 2 before the start of last month, so the number has to be
 * even: with today in May, the stores trade on 30 and 31 March and on 1 and 2 April.
 */
const DAYS = 4
/**
 * Also the number of mails that each recipient must have had from a schedule in the end.
 */
const MORNINGS = 2

/**
 * The price includes VAT. One object serves all stores of a company, so a new `rate` reaches all
 * their tills at once.
 */
interface Good {
  id: string
  price: number
  /** As the tills know it. */
  rate: 0 | 15
}

/**
 * `trade` hands this back to `sell` as a plain `Shop`, where it is cast again. `goods` is the same
 * array in all stores of a company, while `taken` belongs to one store.
 */
interface Store extends Shop {
  tills: Till[]
  /**
   * The company's owner: the client that voids, refunds and closes days here.
   */
  office: Client
  goods: Good[]
  /** What its tills have taken, in cents. */
  taken: Map<string, number>
}

interface Company {
  tenant: Tenant
  owner: Client
  stores: Store[]
}

/**
 * Take `alive` from it anew after a `revive` instead of keeping an old one.
 */
let backend: MortalBackend
beforeAll(async () => {
  hushApplication()
  backend = await startMortalBackend()
})
afterAll(() => backend.close())

/**
 * Asks the database directly, not as one of the people. It looks up `backend.alive` at each call,
 * since `mailReports` still needs it after the backend was revived.
 */
const rows = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.alive.context.db.query<Row>(text, params)).rows

/**
 * Whole cents make sums exact, so that they can be compared with `toBe`. The rounding is needed
 * because 1.1 * 100 gives 110.00000000000001.
 */
const cents = (amount: number) => Math.round(amount * 100)

/**
 * The first store is the one that `newTenant` brings along; further ones are added as branches.
 * All of them post to one book.
 */
async function openCompany(stores: number): Promise<Company> {
  const tenant = await newTenant(backend.alive)
  const goods: Good[] = []
  for (const [name, price, rate] of [
    ['Cola', 23, 15],
    ['Bread', 18.99, 0],
    ['Pie', 37.5, 15],
    ['Milk', 21.49, 0],
  ] as const) {
    const id = randomUUID()
    // The name serves as sku and category too. The cost starts at half the price: 11.50 for a Cola
    // of 23.
    await rows(
      `insert into products (id, customer_id, name, sku, vat_type, cost_excl, category)
       values ($1, $2, $3, $3, $4, $5, $3)`,
      id,
      tenant.id,
      name,
      rate ? 'standard' : 'zero_rated',
      roundCents(price / 2),
    )
    goods.push({ id, price, rate })
  }
  const [book] = await rows<{ id: string }>(
    `insert into accounting_books (customer_id, name) values ($1, 'Books') returning id`,
    tenant.id,
  )
  await rows('select seed_default_coa($1)', book!.id)
  const company: Company = {
    tenant,
    owner: await clientFor(backend.alive, tenant.people.customer_admin),
    stores: [],
  }
  for (let added = 0; added < stores; added++) {
    if (added) {
      await rows(
        'insert into branches (customer_id, name, code) values ($1, $2, $2)',
        tenant.id,
        randomUUID().slice(0, 6),
      )
    }
    // Finds the store that has no part in the book yet. `is distinct from` also matches a
    // `book_id` that is null, which `<>` would leave out. The inner join needs the new branch to
    // have a terminal, though none is inserted here.
    const [place] = await rows<{ branchId: string; terminalId: string }>(
      `select branch_id as "branchId", terminals.id as "terminalId" from terminals join branches on branches.id = branch_id
       where customer_id = $1 and book_id is distinct from $2`,
      tenant.id,
      book!.id,
    )
    // Must happen before the next round, or the query above would find this store again.
    await rows('update branches set book_id = $1 where id = $2', book!.id, place!.branchId)
    // The people stay those of the company; branch and terminal become those of this store.
    const own = { ...tenant, ...place! }
    const ask = asker(await clientFor(backend.alive), { terminalAuth: await trustDevice(backend.alive, own) })
    // `cola` and `bread` rely on the order of the goods listed above.
    company.stores.push({
      tenant: own,
      cola: goods[0]!.id,
      bread: goods[1]!.id,
      tills: [{ id: own.terminalId, ask, waiting: [], isOnline: true }],
      office: company.owner,
      goods,
      taken: new Map(),
    })
  }
  return company
}

/** A basket, perhaps with a discount, and perhaps with something that was brought back. */
function sell(till: Till, shop: Shop, shift: Shift, random: Random, created_at: string): void {
  const { goods, taken, tenant } = shop as Store
  const lines = Array.from({ length: 1 + random.upTo(3) }, () => {
    const { id: product_id, price, rate } = random.pick(goods)
    // Something brought back is a line with a negative price, so a whole basket can come to zero
    // or less.
    const unit_price = random.chance(0.15) ? -price : price
    const quantity = 1 + random.upTo(3)
    return {
      id: randomUUID(),
      product_id,
      quantity,
      unit_price,
      subtotal: roundCents(quantity * unit_price),
      rate,
    }
  })
  const whole = roundCents(lines.reduce((sum, { subtotal }) => sum + subtotal, 0))
  // A discount is a tenth of the basket, and is given only where there is something to pay.
  const discount = whole > 0 && random.chance(0.2) ? roundCents(whole * 0.1) : 0
  const total = roundCents(whole - discount)
  const taxable = lines.reduce((sum, { subtotal, rate }) => sum + (rate ? subtotal : 0), 0)
  // Prices include 15% VAT, so the tax is 15/115 or 3/23 of what is taxable, after the discount is
  // spread evenly over the lines. Two Colas make 46.00, less 4.60 is 41.40, and the tax is 46 *
  // 0.9 * 3 / 23 = 5.40. A basket that comes to nothing uses 1, as 0 / 0 would be NaN.
  const tax = roundCents((taxable * (whole ? total / whole : 1) * 3) / 23)
  const cash = random.pick([0, total, roundCents(total / 3)])
  // None, all or a third is paid in cash and the rest in another way: 41.40 may become 13.80 and
  // 27.60. Taking the rest from the total keeps the cents whole. Parts of zero are dropped, so a
  // basket of zero has no payments at all and is called `cash` below.
  const parts = [
    { payment_method: 'cash', amount: cash },
    {
      payment_method: random.pick(['card', 'eft', 'yoco', 'zapper', 'uber_eats']),
      amount: roundCents(total - cash),
    },
  ].filter(({ amount }) => amount !== 0)
  // Here `subtotal` is without VAT: 41.40 less 5.40 is 36.00. The subtotals of the lines include
  // it.
  const item = newSale(shop, {
    terminal_id: till.id,
    cash_session_id: shift.sessionId,
    waiter_id: random.pick([null, tenant.people.waiter.id]),
    subtotal: roundCents(total - tax),
    discount_amount: discount,
    total_amount: total,
    tax_amount: tax,
    payment_method: parts.length > 1 ? 'split' : (parts[0]?.payment_method ?? 'cash'),
    created_at,
    offline_sync_status: 'pending',
  })
  // `rate` was needed for the tax only and is not sent.
  item.sale_items = lines.map(({ rate: _, ...line }) => line)
  item.order_items = []
  item.pos_payments = parts.map((part) => ({ id: randomUUID(), ...part }))
  // Noted now and not when the backend accepts the sale, so one that gets lost on the way shows up
  // as a difference at the end.
  taken.set(item.client_sale_id, cents(total))
  shift.sales++
  shift.cash += cash
  // Nothing is sent yet. The item is made once, so calling this again would send the same ids.
  till.waiting.push(() => till.ask('sync_sale', { item }))
}

/** What a manager or an owner does to sales that are paid. */
async function correct({ tenant, office, taken }: Store, random: Random): Promise<void> {
  const { branchId } = tenant
  // Leaves out sales with goods brought back, with a refund, or still waiting in the queue of late
  // sales. Voiding a sale after its refund would take the sale out of the final count but leave
  // the refund's minus in `taken`. The fixed order keeps the seeded pick from depending on how the
  // database returns rows.
  const sales = await rows<{ id: string }>(
    `select id from sales
     where branch_id = $1 and payment_status = 'completed' and total_amount > 0
       and not exists (select from sale_items where sale_id = sales.id and subtotal < 0)
       and not exists (select from refunds where original_sale_id = sales.id)
       and not exists (
         select from late_sales_reconciliation_queue where sale_id = sales.id and status = 'awaiting_review')
     order by created_at, total_amount, id`,
    branchId,
  )
  if (sales.length === 0) return
  const { id } = random.pick(sales)
  const ask = asker(office, { branchId })
  // A void leaves `taken` alone: `expectAgreement` reads from the database which sales are voided
  // and skips them.
  if (random.chance(0.5)) {
    expect(await ask('void_sale', { saleId: id, reason: 'Wrong table', allowed: {} })).toMatchObject({
      ok: true,
    })
    return
  }
  const refundId = randomUUID()
  const body = {
    refundId,
    branchId,
    originalSaleId: id,
    reason: 'Cold',
    tender: 'voucher',
    fullSaleRefund: true,
    lines: [],
  }
  const { data } = await office.functions.invoke('process-pos-refund', { body })
  expect(data).toMatchObject({ ok: true })
  // The refund counts as a negative sale under its own id, with the amount that the backend
  // reports.
  taken.set(refundId, -cents(data.totalAmount))
}

/** What was sold before keeps its VAT and its cost, and moves to the new category. */
async function changeProduct(good: Good, random: Random): Promise<void> {
  // Rate 0 is stored as zero-rated or as exempt, which are the same to a till. The category may
  // become null, and the sales by category must still add up to the turnover.
  const rate = random.pick([0, 15] as const)
  await rows(
    'update products set vat_type = $2, cost_excl = $3, category = $4, name = name || $5 where id = $1',
    good.id,
    rate ? 'standard' : random.pick(['zero_rated', 'exempt']),
    1 + random.upTo(30),
    random.pick(['Drinks', 'Food', null]),
    '*',
  )
  // Tills hear of it later.
  if (random.chance(0.5)) good.rate = rate
}

/**
 * Adds the named columns of all rows in cents: a row with net 36 and vat 5.4 gives 4140. An absent
 * column counts as 0, so a wrong name shows as a difference and not as an error.
 */
const sumOf = (found: readonly object[], ...names: string[]) =>
  found.reduce(
    (sum, row) => sum + names.reduce((part, name) => part + cents(Number(Reflect.get(row, name) ?? 0)), 0),
    0,
  )

/**
 * The tender report is checked twice: by its total, and by these columns, which must add up to the
 * same.
 */
const TENDERS = 'cash card zapper yoco eft voucher account wallet platform other'.split(' ')
/** Each with the figures that add up to the turnover. */
const REPORTS: [report: AnyReport, ...figures: string[]][] = [
  [TENDER_REPORT as AnyReport, 'total'],
  [TENDER_REPORT as AnyReport, ...TENDERS],
  [MONTHLY_OVERVIEW as AnyReport, 'total'],
  [MONTHLY_FINANCE as AnyReport, 'net', 'vat'],
  [PAYMENT_MIX as AnyReport, 'amount'],
  [SALES_CATEGORIES as AnyReport, 'revenue'],
  [PRODUCT_PERFORMANCE as AnyReport, 'revenue'],
  [SALES_PER_HOUR as AnyReport, 'revenue'],
  [HOURLY_SALES as AnyReport, 'total'],
  [DAYPART as AnyReport, 'total'],
  [VAT_DETAIL as AnyReport, 'net', 'vat'],
  [BRANCH_PERFORMANCE as AnyReport, 'total'],
  [STAFF_PERFORMANCE as AnyReport, 'revenue'],
]

/**
 * Reads reports as the company's owner, through the same `readReport` that is imported from the
 * application. Without a branch the report covers all stores.
 */
const reader = ({ owner, tenant }: Company) => {
  const ask: AskReport = async (report, { customerId, branchId, from, to }, options) => {
    const { data, error } = await owner.rpc('run_report', {
      _report: report,
      _customer_id: customerId,
      _from: from,
      _to: to,
      _branch_id: branchId || undefined,
      _options: options as never,
    })
    // Thrown, as a failed report would otherwise pass for one without data.
    if (error) throw error
    return data
  }
  return async (report: AnyReport, branchId: string, [from, to]: readonly [TradingDate, TradingDate]) =>
    (await readReport(report as Report<object>, { customerId: tenant.id, branchId, from, to }, ask)).rows
}

async function expectAgreement(company: Company, first: TradingDate, random: Random): Promise<void> {
  const read = reader(company)
  const today = sastDateString()
  const day = () => addDays(first, random.upTo(DAYS + 1))
  // The whole time, a random start and a random end. `first` plus DAYS is still before today, so
  // none of them runs backwards.
  const periods = [
    [first, today],
    [day(), today],
    [first, day()],
  ] as const
  const branchIds = company.stores.map(({ tenant }) => tenant.branchId)
  for (const period of periods) {
    const turnovers = []
    for (const branchId of ['', ...branchIds]) {
      // `posted` is the turnover by the journal, credit less debit on two accounts, for sales
      // found by their id. `counted` is the same by day. A sale that was not posted makes the
      // first smaller than the others.
      const [booked] = await rows<{ posted: number; counted: number }>(
        `select (
           select coalesce(sum(credit - debit), 0)
           from sales join journal_entries as entry on source_id = sales.id::text
           join journal_lines on journal_entry_id = entry.id join accounts on accounts.id = account_id
           where sales.branch_id = any ($1) and trading_date between $2 and $3 and account_code in ('4100', '2200')) as posted,
           (select coalesce(sum(total), 0) from internal.sales_by_day($1, $2, $3)) as counted`,
        branchId ? [branchId] : branchIds,
        ...period,
      )
      const turnover = cents(booked!.posted)
      turnovers.push(turnover)
      const said: [string, number][] = [['day-end', cents(booked!.counted)]]
      for (const [report, ...figures] of REPORTS) {
        said.push([report.id, sumOf(await read(report, branchId, period), ...figures)])
      }
      // Only those that disagree are kept, so a failure names the reports and their sums beside
      // the period and the turnover.
      expect({ period, said: said.filter(([, sum]) => sum !== turnover), turnover }).toEqual({
        period,
        said: [],
        turnover,
      })
    }
    // The first turnover is that of all stores together, so the others must add up to it.
    const [all, ...each] = turnovers
    expect(each.reduce((sum, one) => sum + one, 0)).toBe(all)
  }

  // Books and reports could agree and still both lack a sale. So the total is also held against
  // what the tills took, without what was voided since.
  const gone = new Set(
    (
      await rows<{ id: string }>(
        `select client_sale_id as id from sales where branch_id = any ($1) and payment_status = 'voided'`,
        branchIds,
      )
    ).map(({ id }) => id),
  )
  const taken = company.stores.flatMap((store) => [...store.taken]).filter(([id]) => !gone.has(id))
  expect(sumOf(await read(TENDER_REPORT as AnyReport, '', [first, today]), 'total')).toBe(
    taken.reduce((sum, [, cents]) => sum + cents, 0),
  )
}

/** The backend dies in the middle of some mornings, and two of its runners are at it in others. */
async function mailReports(companies: Company[], first: TradingDate, random: Random): Promise<void> {
  const due = []
  for (const { tenant, stores } of companies) {
    // The daily sales go out for the whole company, the VAT detail for its first store.
    for (const [index, key] of ['daily-sales', 'vat-detail'].entries()) {
      const name = `${key} ${tenant.id}`
      const recipients = Array.from({ length: 1 + random.upTo(4) }, (_, to) => `${to}@${tenant.id}.test`)
      // Made at noon of `first`, after that day's seven o'clock, so the next morning is the first
      // one due.
      await rows(
        `insert into bi_report_schedules
           (customer_id, branch_id, user_id, name, report_key, schedule_cron, recipients, created_at)
         values ($1, $2, $3, $4, $5, '0 7 * * *', $6, $7)`,
        tenant.id,
        index ? stores[0]!.tenant.branchId : null,
        tenant.people.customer_admin.id,
        name,
        key,
        recipients,
        at(first, 12 * 60),
      )
      due.push(...recipients.map((to) => `${name} ${to}`))
    }
  }
  for (let morning = 1; morning <= MORNINGS; morning++) {
    const now = new Date(at(addDays(first, morning), 8 * 60))
    if (random.chance(0.7)) {
      // Not awaited, so that the backend dies while the reports are being sent. The error this may
      // cause is expected and dropped; what was left undone falls to the two runners below.
      void backend.dieAfter(20 + random.upTo(60))
      await sendDueReports(backend.alive.context.db, { now }).catch(() => {})
      await backend.revive()
      // Nobody takes over what another may still be at.
      await rows(`update bi_report_schedule_runs set claimed_at = claimed_at - interval '1 hour'`)
    }
    // Both get the same `now` and compete for the same schedules.
    const { db } = backend.alive.context
    await Promise.all([sendDueReports(db, { now }), sendDueReports(db, { now })])
  }
  // Builds the same "name recipient" text as `due`. Counting distinct subjects tells the mornings
  // apart: one morning mailed twice and the other not at all gives `times` 2 but `mornings` 1.
  const sent = await rows<{ mail: string; times: number; mornings: number }>(
    `select split_part(subject, ' — ', 1) || ' ' || recipient as mail, count(*)::integer as times,
       count(distinct subject)::integer as mornings
     from internal.outbox where recipient like '%@%.test' and split_part(split_part(recipient, '@', 2), '.', 1) = any ($1)
     group by 1`,
    companies.map(({ tenant }) => tenant.id),
  )
  const byName = (one: { mail: string }, other: { mail: string }) => one.mail.localeCompare(other.mail)
  expect(sent.toSorted(byName)).toEqual(
    due.map((mail) => ({ mail, times: MORNINGS, mornings: MORNINGS })).toSorted(byName),
  )
}

it.each(SEEDS)(
  'says the same in every report and mails each once (seed %i)',
  async (seed) => {
    const random = randomFrom(seed)
    const companies = [await openCompany(2), await openCompany(1)]
    const today = sastDateString()
    // The reports read each month by itself.
    const first = addDays(`${addDays(`${today.slice(0, 7)}-01`, -1).slice(0, 7)}-01`, -DAYS / 2)
    const stores = companies.flatMap((company) => company.stores)
    for (let day = first; day < addDays(first, DAYS); day = addDays(day, 1)) {
      for (const store of stores) {
        const { tills, office, goods } = store
        for (const till of tills) {
          // Drawn anew each day, so the sales of one day may arrive on a later one.
          till.isOnline = random.chance(0.7)
          trade(till, store, random, day, { sell, payOut, longestPause: 220 })
          await send(till, random)
        }
        // Follows `send`, since only sales that are in the database can be corrected.
        if (random.chance(0.5)) await correct(store, random)
        if (random.chance(0.7)) await closeDay(office, store, random, day)
        if (random.chance(0.3)) await settleLateSales(backend.alive, office, store, random)
        if (random.chance(0.5)) await changeProduct(random.pick(goods), random)
      }
    }
    // Empties all queues first. `taken` already counts sales that still wait at a till, so
    // comparing earlier would find them lacking in the reports.
    for (const store of stores) {
      for (const till of store.tills) {
        till.isOnline = true
        await send(till, random)
      }
      await settleLateSales(backend.alive, store.office, store, random)
      await correct(store, random)
    }
    for (const company of companies) {
      await expectAgreement(company, first, random)
      const earned = async () => {
        const read = reader(company)
        return [
          await read(MONTHLY_FINANCE as AnyReport, '', [first, today]),
          await read(VAT_DETAIL as AnyReport, '', [first, today]),
        ]
      }
      const before = await earned()
      // The list is shared by the company's stores, so this changes all its products. Finance and
      // VAT of days gone by must stay the same.
      for (const good of company.stores[0]!.goods) await changeProduct(good, random)
      expect(await earned()).toEqual(before)
    }
    await mailReports(companies, first, random)
  },
  MOST_MS,
)
