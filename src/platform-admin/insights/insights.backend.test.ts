import { afterAll, expect, it, vi } from 'vitest'
import { insert, value } from '../../../backend/schema/openSchema'
import { clientFor, newPerson, startTestBackend } from '../../../backend/testing'
import { loadPlatformCounts } from '../console/platformCounts'
import { platformActivity } from './platformActivity'
import { ownerSlice, platformGrowth } from './platformGrowth'
import { portfolioOf } from './portfolio'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
const { db } = backend.context
core.backendClient = await clientFor(backend, await newPerson(backend, 'global_admin'))
afterAll(() => backend.close())

const DAY_MS = 86_400_000
const ago = (days: number) => new Date(Date.now() - days * DAY_MS).toISOString()
const company = (row: object = {}) => insert(db, 'customers', { name: 'Same Name', ...row })
const store = (customer_id: string, code: string, row: object = {}) =>
  insert(db, 'branches', { customer_id, name: code, code, ...row })
const person = async (customer_id: string, role?: string) => {
  const id = await insert(db, 'profiles', { customer_id })
  if (role) await insert(db, 'user_roles', { user_id: id, role })
}

it('counts 520 companies with all that is theirs, and nothing that only looks like it', async () => {
  const before = await loadPlatformCounts()
  const earlier = await platformActivity.queryFn()
  await db.exec(`
    with companies as (
      insert into customers (name, created_at) select 'Client ' || n, '2019-03-05' from generate_series(1, 520) n returning id),
    stores as (insert into branches (customer_id, name, code) select id, 'Main', 'M' from companies),
    people as (insert into profiles (customer_id) select id from companies, generate_series(1, 3) returning id),
    roles as (insert into user_roles (user_id, role) select id, 'cashier' from people)
    insert into subscription_invoices (tenant_id, document_type, status, paid_at, tax_amount, amount)
    select id, type, 'paid', now(), 150, 1150 from companies, unnest(array['proforma', 'tax_invoice']) as type`)
  const [demo, gone, open] = [
    await company({ is_demo: true }),
    await company({ is_active: false }),
    await company(),
  ]
  for (const id of [demo, gone]) {
    await insert(db, 'terminals', { branch_id: await store(id, 'A'), terminal_code: 'POS' })
    await person(id, 'cashier')
  }
  await store(open, 'TEST', { is_sandbox: true })
  await store(open, 'DEMO', { is_demo: true })
  await insert(db, 'terminals', {
    branch_id: await store(open, 'OPEN'),
    terminal_code: 'POS',
    is_active: false,
  })
  await person(open)
  const after = await loadPlatformCounts()
  // Each store begins with a terminal.
  expect(after).toEqual({
    clients: before.clients + 521,
    stores: before.stores + 521,
    people: before.people + 1560,
    terminals: before.terminals + 522,
    terminals_in_service: before.terminals_in_service + 521,
  })

  const { size, invoices, revenue, days } = await platformActivity.queryFn()
  expect({ size, invoices, revenue }).toEqual({
    size: after,
    invoices: earlier.invoices + 520,
    revenue: earlier.revenue + 598_000,
  })
  expect(days).toHaveLength(30)
  expect(days.at(-1)).toMatchObject({
    day: new Date().toISOString().slice(5, 10),
    revenue: 598_000,
    invoices: 520,
  })
})

it('adds up the reports of each cause, and keeps to the days it names', async () => {
  await db.exec('truncate error_logs, email_audit_log')
  const error = (severity: string, occurrences: number, days: number) =>
    insert(db, 'error_logs', {
      error_type: severity,
      severity,
      occurrences,
      created_at: ago(days),
      timestamp: ago(days),
    })
  await error('warning', 2, 0)
  await error('critical', 3000, 1)
  await error('low', 5, 8)
  await error('low', 7, 31)
  await insert(db, 'email_audit_log', { status: 'sent' })
  await insert(db, 'email_audit_log', { status: 'failed', created_at: ago(8) })
  const activity = await platformActivity.queryFn()
  expect(activity).toMatchObject({
    errors_open: 4,
    errors_critical: 1,
    emails: 2,
    severities: [
      { name: 'critical', value: 3000 },
      { name: 'warning', value: 2 },
    ],
    mails: [{ name: 'sent', value: 1 }],
  })
  expect(activity.days.reduce((sum, { errors }) => sum + errors, 0)).toBe(3007)
  expect(activity.newest_errors.map(({ error_type }) => error_type)).toEqual([
    'warning',
    'critical',
    'low',
    'low',
  ])
})

it('shows growth with those who have left, and the ten with the most stores by who they are', async () => {
  for (let number = 0; number < 11; number++) {
    const id = await company({ created_at: '2018-01-31T22:30:00Z', is_active: true })
    for (const code of ['A', 'B', 'C', 'D', 'E', 'F', 'G', 'H', 'I']) await store(id, code)
  }
  await company({ created_at: '2018-02-10', is_active: false })
  const { clients, stores } = await platformGrowth.queryFn()
  // It was February already where the companies are.
  expect(clients.slice(0, 2)).toEqual([
    { month: '2018-02', total: 12 },
    { month: '2019-03', total: 532 },
  ])
  expect(stores).toHaveLength(11)
  expect(stores.slice(0, 10).map((owner) => ownerSlice(owner).name)).toEqual(Array(10).fill('Same Name: 9'))
  expect(stores[10]).toMatchObject({ id: null })
  const { clients: all, stores: allStores } = await loadPlatformCounts()
  expect(stores.reduce((sum, owner) => sum + owner.stores, 0)).toBe(allStores)
  expect(all).toBeGreaterThan(520)
})

it('knows what a client pays a month, without VAT', async () => {
  const plan_id = await insert(db, 'subscription_plans', {
    name: 'Plan',
    monthly_price: 1000,
    yearly_price: 9600,
  })
  const agreed = (amount: number, billing_cycle: string, more = {}) => ({
    platform_subscriptions: { amount, billing_cycle, ...more },
  })
  const plan = (more: object) => ({ tenant_subscriptions: { plan_id, status: 'active', ...more } })
  for (const [monthly, ...rows] of [
    [0],
    [
      2700,
      agreed(1200, 'monthly'),
      agreed(12_000, 'annually'),
      agreed(900, 'monthly', { status: 'cancelled' }),
      plan({ price_override_monthly: 575 }),
    ],
    [100, agreed(300, 'quarterly'), agreed(500, 'monthly', { plan_name: 'trial' })],
    // R1,150 with VAT, less 10%, less R50.
    [856.52, plan({ discount_percent: 10, discount_amount: 50 })],
    [800, plan({ billing_cycle: 'yearly' })],
    [0, plan({ status: 'trial' })],
    [0, plan({ discount_amount: 5000 })],
    [0, plan({ cancellation_effective_date: '2020-01-01' })],
  ] as [number, ...Record<string, object>[]][]) {
    const id = await company()
    for (const row of rows) {
      const [[table, columns]] = Object.entries(row) as [[string, object]]
      const owner = table === 'platform_subscriptions' ? 'customer_id' : 'tenant_id'
      await insert(db, table, { [owner]: id, ...columns })
    }
    expect(Number(await value(db, 'select internal.monthly_income($1)', id)), JSON.stringify(rows)).toBe(
      monthly,
    )
  }
})

it('tells who pays, who tries and who has left', async () => {
  const before = await portfolioOf(30).queryFn()
  const agreed = async (status: string, plan_name: string, row = {}) => {
    const customer_id = await company(row)
    await insert(db, 'platform_subscriptions', { customer_id, status, plan_name, amount: 1200 })
    return customer_id
  }
  await agreed('active', 'Gold')
  await agreed('active', 'trial')
  await agreed('cancelled', 'Gold')
  await agreed('cancelled', 'Gold', { is_active: false })
  await agreed('active', 'Gold', { is_demo: true })
  // What was cancelled last is not what he has.
  const again = await agreed('active', 'Silver', { created_at: ago(-1) })
  await insert(db, 'platform_subscriptions', {
    customer_id: again,
    status: 'cancelled',
    created_at: ago(-1),
  })
  for (const [status, priority, days] of [
    ['new', 'urgent', 1],
    ['in_progress', 'high', 40],
  ] as const) {
    await insert(db, 'support_tickets', { status, priority, created_at: ago(days) })
  }
  const after = await portfolioOf(30).queryFn()
  const grown = (key: 'total' | 'active' | 'paid' | 'trial' | 'churned' | 'monthly') =>
    after[key] - before[key]
  expect({
    total: grown('total'),
    active: grown('active'),
    paid: grown('paid'),
    trial: grown('trial'),
    churned: grown('churned'),
    monthly: grown('monthly'),
  }).toEqual({ total: 5, active: 4, paid: 2, trial: 1, churned: 2, monthly: 2400 })
  expect(after.newest[0]).toMatchObject({ id: again, plan: 'Silver', status: 'active', monthly: 1200 })
  expect(after.plans).toContainEqual({ name: 'Gold', clients: 2 })
  expect(after.tickets).toEqual({
    total: before.tickets.total + 1,
    open: before.tickets.open + 1,
    critical: before.tickets.critical,
  })
  const ofYear = (await portfolioOf(365).queryFn()).tickets
  expect(ofYear.critical).toBeGreaterThan(after.tickets.critical)
})
