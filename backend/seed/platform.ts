import type { Sql } from '../db/database'
import { seedAcademy } from './academy'
import { DEMO_TENANT_ID, NEIGHBOUR_TENANT_ID, SHOP } from './company'
import { at, day, idOf, insertRows } from './rows'

/** What every deployment needs before its first company arrives. */
export async function seedPlatform(sql: Sql): Promise<void> {
  await seedPlans(sql)
  await seedReleases(sql)
  await seedAcademy(sql)
  await insertRows(sql, 'analytics_settings', [{ tenant_id: null }])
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

const planIdOf = (slug: string) => idOf('plan', slug)

async function seedPlans(sql: Sql): Promise<void> {
  type Plan = [
    slug: string,
    name: string,
    monthly: number | null,
    stores: number | null,
    terminals: number | null,
  ]
  const plans: Plan[] = [
    ['free', 'Free', 0, 1, 1],
    ['starter', 'Starter', 699, 1, 2],
    ['build', 'Build', 1499, 3, 3],
    ['enterprise', 'Enterprise', null, null, 5],
    ['franchisor', 'Franchisor', null, null, 999],
    ['pilot', 'Pilot group', 499, 1, 3],
  ]
  await insertRows(
    sql,
    'subscription_plans',
    plans.map(([slug, name, monthly_price, max_stores, max_terminals_per_store], sort_order) => ({
      id: planIdOf(slug),
      slug,
      name,
      monthly_price,
      // Twelve months for the price of ten.
      yearly_price: monthly_price === null ? null : monthly_price * 10,
      max_stores,
      max_terminals_per_store,
      is_hidden: slug === 'pilot',
      sort_order,
    })),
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
  await insertRows(sql, 'tenant_subscriptions', [
    {
      id: demo,
      tenant_id: DEMO_TENANT_ID,
      plan_id: planIdOf('build'),
      status: 'active',
      payment_method: 'debit_order',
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
      next_billing_date: day(-3),
      grace_deadline: at(4, '12:00'),
    },
  ])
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
  await sql.exec(`
    select internal.issue_subscription_document(id, 'proforma') from subscription_billing_runs;
    select internal.issue_subscription_document(id, 'tax_invoice') from subscription_billing_runs where status = 'paid';
    update subscription_invoices set mail_wanted_at = null, issued_at = least(now(), due_date - 7)`)
  await insertRows(
    sql,
    'revenue_snapshots',
    [-60, -30, -1].map((offset, index) => ({
      snapshot_date: day(offset),
      mrr: 1499 + 699 * Math.min(index, 1),
      arr: (1499 + 699 * Math.min(index, 1)) * 12,
      active_subscriptions: 1 + Math.min(index, 1),
    })),
  )
  await insertRows(sql, 'platform_subscriptions', [
    { customer_id: DEMO_TENANT_ID, plan_name: 'Support on site', amount: 1200, billing_cycle: 'quarterly' },
    { customer_id: NEIGHBOUR_TENANT_ID, plan_name: 'Menu design', amount: 350, status: 'cancelled' },
  ])
  await sql.query(
    `insert into payment_transactions (subscription_id, billing_date, transaction_reference, amount, bank_name, status, created_at)
     select id, $1, gen_random_uuid(), amount, 'Practice Bank', 'complete', $2 from platform_subscriptions where status = 'active'`,
    [day(0), at(-1, '15:20')],
  )
  await insertRows(sql, 'upgrade_recommendations', [
    {
      tenant_id: NEIGHBOUR_TENANT_ID,
      recommended_plan_id: planIdOf('build'),
      reason_code: 'terminal_limit',
      reason_text: 'Both tills of the plan are in use every day',
      urgency_score: 6,
    },
    {
      tenant_id: DEMO_TENANT_ID,
      reason_code: 'store_growth',
      reason_text: 'Opened a third store this year',
      urgency_score: 4,
    },
  ])
  await insertRows(sql, 'product_usage_signals', [
    {
      tenant_id: DEMO_TENANT_ID,
      signal_type: 'stores',
      signal_value: 3,
      plan_limit_value: 5,
      utilisation_pct: 60,
      recorded_at: at(-1, '06:00'),
    },
    {
      tenant_id: NEIGHBOUR_TENANT_ID,
      signal_type: 'terminals',
      signal_value: 2,
      plan_limit_value: 2,
      utilisation_pct: 100,
      recorded_at: at(-1, '06:00'),
    },
  ])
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

async function seedReleases(sql: Sql): Promise<void> {
  const release = (version: string, title: string, summary: string, daysAgo: number) => ({
    version,
    title,
    summary,
    is_published: true,
    created_at: at(-daysAgo, '08:00'),
  })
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
  await sql.exec('update releases set published_at = created_at where is_published')
}
