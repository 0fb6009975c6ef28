/*
 * Writes what the operator of the platform works with: plans, subscriptions, bills, revenue, usage
 * and release notes. seedDeployment has to run before seedSubscriptions, because subscriptions
 * point at plans by an id derived from the slug. Within seedSubscriptions each step reads the rows
 * of the one before: subscriptions lead to billing runs, those to failed charges and invoices, and
 * usage signals to upgrade recommendations. Dates are counted from today, and several must agree
 * with each other across the functions.
 */
import type { Sql } from '../db/database'
import { seedAcademy } from './academy'
import { DEMO_TENANT_ID, NEIGHBOUR_TENANT_ID, SHOP } from './company'
import { at, day, idOf, insertRows } from './rows'

/** What every deployment needs before its first company arrives. */
export async function seedDeployment(sql: Sql): Promise<void> {
  await seedPlans(sql)
  await seedAcademy(sql)
  await insertRows(sql, 'analytics_settings', [{ tenant_id: null }])
  // The number in front is the day of the trial and also names the template. The text goes into
  // the body as it stands, so it has to be valid HTML.
  await insertRows(
    sql,
    'marketing_email_templates',
    [
      [1, 'Welcome to Tillora', 'Add your first ten products today: the till is ready for them.'],
      [
        3,
        'Your first sale',
        'Open the till, tap a product, take the money. Try it before you open your doors.',
      ],
      [7, 'Who may do what?', 'Give each cashier a code of their own, and see who sold what.'],
      [14, 'Your trial ends today', 'Choose a plan and keep everything that you have set up.'],
    ].map(([trial_day, subject, text]) => ({
      name: `Day ${trial_day}`,
      subject,
      body_html: `<p>${text}</p>`,
      trial_day,
    })),
  )
}

/**
 * The same slug gives the same id each time, so a subscription can name its plan without a query.
 * Changing a slug changes the id.
 */
const planIdOf = (slug: string) => idOf('plan', slug)

async function seedPlans(sql: Sql): Promise<void> {
  // Null as the monthly price means that no price is listed, and the yearly one is then null too.
  // Null as the number of stores leaves the use of stores without a percentage, so it never leads
  // to a recommendation.
  type Plan = [
    slug: string,
    name: string,
    monthly: number | null,
    stores: number | null,
    terminals: number | null,
    description: string,
  ]
  // The position becomes sort_order, which also decides between plans without a price when an
  // upgrade is recommended: Enterprise comes before Franchisor.
  const plans: Plan[] = [
    ['free', 'Free', 0, 1, 1, 'For a first stall, or to look around'],
    ['starter', 'Starter', 699, 1, 2, 'For one busy shop'],
    ['build', 'Build', 1499, 3, 3, 'For a shop that is becoming several'],
    ['enterprise', 'Enterprise', null, null, 5, 'For groups with a head office'],
    ['franchisor', 'Franchisor', null, null, 999, 'For brands with franchisees'],
    ['pilot', 'Pilot group', 499, 1, 3, 'By agreement'],
  ]
  // Starter at 699 a month becomes 6990 a year. The check is for null and not for a falsy value,
  // so the free plan gets a yearly price of 0 instead of none.
  await insertRows(
    sql,
    'subscription_plans',
    plans.map(
      ([slug, name, monthly_price, max_stores, max_terminals_per_store, description], sort_order) => ({
        id: planIdOf(slug),
        slug,
        name,
        description,
        monthly_price,
        // Twelve months for the price of ten.
        yearly_price: monthly_price === null ? null : monthly_price * 10,
        max_stores,
        max_terminals_per_store,
        is_hidden: slug === 'pilot',
        sort_order,
      }),
    ),
  )
  await insertRows(sql, 'subscription_addons', [
    {
      name: 'Extra till',
      addon_type: 'terminal',
      monthly_price: 199,
      description: 'One more till in a store',
    },
    {
      name: 'Kitchen display',
      addon_type: 'kds',
      monthly_price: 149,
      description: 'One screen in the kitchen',
    },
    {
      name: "Members' app",
      addon_type: 'module',
      monthly_price: 399,
      description: 'Points, wallet and orders',
    },
  ])
}

export async function seedSubscriptions(sql: Sql): Promise<void> {
  const demo = idOf('subscription', 'Tillora Demo')
  const neighbour = idOf('subscription', 'Karoo Padstal')
  // The demonstration company is 18 days into a period of 30 and is billed on its last day. The
  // neighbour joined 17 days ago and was due 3 days ago, which leaves a trial of 14 days; the
  // charge below fails on that same day, and grace lasts 4 days more.
  await insertRows(sql, 'tenant_subscriptions', [
    {
      id: demo,
      tenant_id: DEMO_TENANT_ID,
      plan_id: planIdOf('build'),
      status: 'active',
      payment_method: 'debit_order',
      created_at: at(-380, '09:00'),
      terminal_count: 5,
      kds_count: 2,
      next_billing_date: day(12),
      first_payment_date: day(-380),
      current_period_start: at(-18, '00:00'),
      current_period_end: at(12, '00:00'),
    },
    {
      id: neighbour,
      tenant_id: NEIGHBOUR_TENANT_ID,
      plan_id: planIdOf('starter'),
      status: 'past_due',
      created_at: at(-17, '09:00'),
      next_billing_date: day(-3),
      grace_deadline: at(4, '12:00'),
    },
  ])
  // The bill is worked out once per run from the subscription as it stands now, so the
  // subscriptions must exist first. The total comes out of the JSON as text and is cast to a
  // number. Only the paid run gets a payment date, equal to its billing date.
  await sql.query(
    `insert into subscription_billing_runs (tenant_subscription_id, billing_date, status, bill, amount, paid_at)
     select id, day::date, status, bill, (bill ->> 'total')::numeric, case status when 'paid' then day::date end
     from (values ($1::uuid, $2, 'paid'), ($1, $3, 'pending'), ($4, $5, 'failed')) as run (id, day, status)
     cross join lateral internal.subscription_bill(id) as bill`,
    [demo, day(-18), day(12), neighbour, day(-3)],
  )
  await sql.query(
    `insert into subscription_failed_charges (tenant_subscription_id, billing_run_id, amount, reason, failed_at)
     select tenant_subscription_id, id, amount, 'Insufficient funds', $1 from subscription_billing_runs where status = 'failed'`,
    [at(-3, '06:00')],
  )
  // Each run gets a proforma, and only the paid one a tax invoice as well. The update then takes
  // away the wish for mail and dates each document a week before it is due, but never in the
  // future: one due in 12 days would land 5 days ahead and gets the present time instead.
  await sql.exec(`
    select internal.issue_subscription_document(id, 'proforma') from subscription_billing_runs;
    select internal.issue_subscription_document(id, 'tax_invoice') from subscription_billing_runs where status = 'paid';
    update subscription_invoices set mail_wanted_at = null, issued_at = least(now(), due_date - 7)`)
  await insertRows(sql, 'platform_subscriptions', [
    { customer_id: DEMO_TENANT_ID, plan_name: 'Support on site', amount: 1200, billing_cycle: 'quarterly' },
    { customer_id: NEIGHBOUR_TENANT_ID, plan_name: 'Menu design', amount: 350, status: 'cancelled' },
  ])
  // The cancelled item is left out by its status. The other one names no status above, so it gets
  // a payment only if the column's default is active.
  await sql.query(
    `insert into payment_transactions (subscription_id, billing_date, transaction_reference, amount, bank_name, status, created_at)
     select id, $1, gen_random_uuid(), amount, 'Practice Bank', 'complete', $2 from platform_subscriptions where status = 'active'`,
    [day(0), at(-1, '15:20')],
  )
  // Needs the subscriptions above. Its daily snapshots count one trial from 17 to 4 days ago and
  // add the neighbour's income from 3 days ago, so those numbers have to move together with the
  // neighbour's dates.
  await seedRevenue(sql)
  // Pages that a company only has once they are switched on.
  await insertRows(
    sql,
    'company_options',
    [
      'trace.serial_tracking',
      'trace.batch_tracking',
      'docs.client_cards',
      'docs.client_documents',
      'docs.client_id_documents',
      'scan.lookup_terminals',
    ].map((option_key) => ({ tenant_id: DEMO_TENANT_ID, option_key, enabled: true })),
  )
  // Nobody sits down in a shop.
  await insertRows(
    sql,
    'company_options',
    [
      'pos.tables',
      'pos.floor_plan',
      'pos.courses',
      'pos.open_tabs',
      'pos.send_to_kitchen',
      'pos.split_bill',
      'pos.transfer_table',
      'pos.order_type_dinein',
    ].map((option_key) => ({
      tenant_id: DEMO_TENANT_ID,
      branch_id: SHOP.id,
      option_key,
      enabled: false,
    })),
  )
}

/** What the operator's service measures: the income of each day, and how much of its plan each company uses. */
async function seedRevenue(sql: Sql): Promise<void> {
  // The neighbour's trial ended three days ago.
  await sql.query(
    `insert into revenue_snapshots (snapshot_date, mrr, arr, active_subscriptions, trial_count)
     select $1::date - ago, mrr, mrr * 12, 1, case when ago between 4 and 17 then 1 else 0 end
     from generate_series(1, 30) as ago cross join lateral (
       select sum(internal.monthly_income(id)) as mrr from internal.clients where id <> $2 or ago <= 3) as earned`,
    [day(0), NEIGHBOUR_TENANT_ID],
  )
  // Two rows for each subscription: its stores against the plan's limit, and the tills of its
  // fullest store against the limit per store. The factor is 100.0 so that the division keeps its
  // fraction before rounding: 2 of 3 gives 67.
  await sql.query(
    `insert into product_usage_signals
       (tenant_id, signal_type, signal_value, plan_limit_value, utilisation_pct, recorded_at)
     select tenant_id, signal_type, used, allowed, round(100.0 * used / allowed), $1
     from tenant_subscriptions join subscription_plans as plan on plan.id = plan_id
     cross join lateral (
       select count(*) as stores, max(terminals) as terminals from internal.billed_stores where customer_id = tenant_id
     ) as counted
     cross join lateral (values
       ('stores', stores, max_stores), ('terminals', counted.terminals, max_terminals_per_store)
     ) as signal (signal_type, used, allowed)`,
    [at(-1, '06:00')],
  )
  // Signals from 90 percent up lead to the cheapest visible plan that costs more. Null prices sort
  // last, so plans without a price are chosen only when no dearer one has a price: Starter leads
  // to Build, and Build to Enterprise. The left join keeps a signal for which no plan is found.
  // Urgency is a tenth of the percentage less 2, held to 10: 100 percent gives 8, and 130 would
  // give 11.
  await sql.exec(
    `insert into upgrade_recommendations (tenant_id, recommended_plan_id, reason_code, reason_text, urgency_score)
     select signal.tenant_id, next.id, rtrim(signal_type, 's') || '_limit',
       case signal_type when 'stores' then 'Stores' else 'Tills in the fullest store' end
         || ': ' || signal_value || ' of ' || plan_limit_value || ' in ' || plan.name,
       least(10, round(utilisation_pct / 10) - 2)
     from product_usage_signals as signal
     join tenant_subscriptions as subscription using (tenant_id) join subscription_plans as plan on plan.id = plan_id
     left join lateral (
       select id from subscription_plans
       where is_active and not is_hidden and (monthly_price > plan.monthly_price or monthly_price is null)
       order by monthly_price, sort_order limit 1) as next on true
     where utilisation_pct >= 90`,
  )
}

export async function seedReleases(sql: Sql): Promise<void> {
  const release = (version: string, title: string, summary: string, daysAgo: number) => ({
    version,
    title,
    summary,
    is_published: true,
    created_at: at(-daysAgo, '08:00'),
  })
  // The last entry doesn't go through the helper because the helper marks everything as published.
  await insertRows(sql, 'releases', [
    release('1.0.0', 'The till opens', 'Sell, take payment and print, with or without a network.', 60),
    release(
      '1.1.0',
      'Stock that follows the sale',
      'Recipes and modifiers take their ingredients along.',
      32,
    ),
    release('1.2.0', 'A calmer day end', 'Count the drawer, compare, close: in six steps.', 6),
    {
      version: '1.3.0',
      title: 'Next release',
      summary: 'Notes are being written.',
      created_at: at(-1, '08:00'),
    },
  ])
  // Spreads the publication dates over 60, 32 and 6 days ago, in step with when the releases were
  // created.
  await sql.exec('update releases set published_at = created_at where is_published')
}
