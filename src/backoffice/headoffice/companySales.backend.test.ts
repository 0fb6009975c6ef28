import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { addDays, sastDateString } from '@/shared/tradingDay'
import {
  type Backend,
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { actionItems, hoursOf, peakHour, readBranchFigures } from '../store/branchFigures'
import { readClosures, readSessions, readTenders } from './cashUps'
import { joinSales, readCompanySales } from './companySales'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
let company: Tenant
let second: string
const sql = async <Row = { id: string }>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

const signIn = async (person: { id: string }) => {
  core.backendClient = await clientFor(backend, person)
}

const today = sastDateString()
const yesterday = addDays(today, -1)

interface Sale {
  at?: string
  branch?: string
  status?: string
  method?: string
  type?: string
}

async function sell(amount: number, { at = `${yesterday}T12:00:00+02:00`, ...sale }: Sale = {}) {
  const [row] = await sql(
    `insert into sales (branch_id, total_amount, payment_status, payment_method, order_type, created_at)
     values ($1, $2, $3, $4, $5, $6) returning id`,
    ...[sale.branch ?? company.branchId, amount, sale.status ?? 'completed'],
    ...[sale.method ?? 'cash', sale.type ?? null, at],
  )
  return row!.id
}

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

beforeEach(async () => {
  company = await newTenant(backend)
  const branches = await sql(
    `insert into branches (customer_id, name, code, is_sandbox)
     values ($1, 'Second', '2', false), ($1, 'Training', 'T', true) returning id`,
    company.id,
  )
  second = branches[0]!.id
  await sell(9000, { branch: branches[1]!.id })
  await signIn(company.people.customer_admin)
})

it('gives each branch the figures of its day end, with a sale after midnight, a refund and a void', async () => {
  await sell(42, { at: `${yesterday}T00:30:00+02:00`, type: 'dine-in' })
  await sell(100.1, { method: 'card', type: 'dine-in' })
  await sell(-50)
  await sell(500, { status: 'voided' })
  await sell(70.2, { branch: second, type: 'takeaway' })
  // It has traded before somebody tries things there.
  await sql('update branches set is_sandbox = true where id = $1', second)
  await sell(500, { branch: second })
  const [closure] = await sql(
    'insert into day_end_closures (branch_id, trading_date, closed_at) values ($1, $2, $3) returning id',
    ...[company.branchId, yesterday, `${yesterday}T22:00:00+02:00`],
  )
  await sql('select internal.settle_day_end($1)', closure!.id)

  const sales = await readCompanySales(company.id, yesterday, yesterday, 1)
  expect(sales.branches.map(({ name, total, count }) => [name, total, count])).toEqual([
    [expect.stringContaining('Branch'), 92.1, 2],
    ['Second', 70.2, 1],
  ])
  expect(sales.days).toEqual([{ date: yesterday, total: 162.3, count: 3 }])
  expect(sales.order_types).toEqual({ 'dine-in': 2, takeaway: 1 })

  const [closed] = await readClosures({ tenantId: company.id }, 10)
  expect(closed).toMatchObject({ total_revenue: 92.1, branches: { name: sales.branches[0]!.name } })
  expect(await readTenders(closed!)).toEqual([
    { label: 'Card', amount: 100.1, share: 109 },
    { label: 'Cash', amount: -8, share: -9 },
  ])
})

it('says by its own name how a closed day was paid, and leaves out what came after the close', async () => {
  await sell(60, { method: 'yoco' })
  const split = await sell(40, { method: 'split' })
  await sql(
    `insert into pos_payments (sale_id, payment_method, amount) values ($1, 'cash', 10), ($1, 'credit_card', 30)`,
    split,
  )
  await sql(
    'insert into day_end_closures (branch_id, trading_date, closed_at) values ($1, $2, $3)',
    ...[company.branchId, yesterday, `${yesterday}T22:00:00+02:00`],
  )
  await sell(500, { at: `${yesterday}T22:30:00+02:00` })
  expect(await readTenders({ branch_id: company.branchId, trading_date: yesterday })).toEqual([
    { label: 'Yoco', amount: 60, share: 60 },
    { label: 'Card (Credit)', amount: 30, share: 30 },
    { label: 'Cash', amount: 10, share: 10 },
  ])
})

it('measures a day that goes on against the same hours of the earlier one', async () => {
  await sell(30, { at: new Date().toISOString() })
  await sell(20, { at: `${yesterday}T00:00:00+02:00` })
  await sell(1000, { at: `${yesterday}T23:59:59.9+02:00` })
  await sell(7, { at: `${addDays(today, -2)}T23:59:59.9+02:00` })
  expect((await readCompanySales(company.id, today, today, 1)).before).toEqual({ total: 20, count: 1 })

  // Two days: the part that is read again each minute, and the part that is kept.
  const days = joinSales(
    await readCompanySales(company.id, today, today, 2),
    await readCompanySales(company.id, yesterday, yesterday, 2),
  )
  expect(days.branches[0]).toMatchObject({ total: 1050, count: 3 })
  expect(days.days.map(({ date }) => date)).toEqual([yesterday, today])
  expect(days.before.total).toBe(0)
})

it('shows a franchisee his own shops, and to others nothing', async () => {
  await sell(10)
  await sell(20, { branch: second })
  await sql(
    `insert into cash_register_sessions (branch_id, session_number) values ($1, 'first'), ($2, 'second')`,
    ...[company.branchId, second],
  )
  await signIn(await newPerson(backend, 'franchisee_admin', { tenantId: company.id, branchId: second }))
  const { branches, days } = await readCompanySales(company.id, yesterday, yesterday, 1)
  expect(branches).toMatchObject([{ id: second, total: 20 }])
  expect(days).toMatchObject([{ total: 20 }])
  expect(await readSessions({ tenantId: company.id }, 10)).toMatchObject([{ session_number: 'second' }])
  await expect(readBranchFigures(company.branchId)).rejects.toThrow('permission denied')

  // Somebody with rights in two companies sees each by itself.
  await signIn(await newPerson(backend, 'super_admin'))
  expect(await readSessions({ tenantId: company.id }, 10)).toHaveLength(2)

  await signIn((await newTenant(backend)).people.customer_admin)
  expect(await readCompanySales(company.id, yesterday, yesterday, 1)).toMatchObject({
    branches: [],
    days: [],
    order_types: {},
    before: { total: 0, count: 0 },
  })
})

it("reads a branch's day at one moment", async () => {
  const now = new Date().toISOString()
  const sale = await sell(100, { at: now, status: 'pending' })
  const returned = await sell(-40, { at: now, status: 'pending' })
  await sell(60, { at: now, status: 'pending' })
  await sql(
    `insert into sale_items (sale_id, product_name, quantity, unit_price, subtotal)
     values ($1, 'Muffin', 5, 20, 100), ($2, 'Muffin', 2, -20, -40)`,
    ...[sale, returned],
  )
  await sql(
    `update sales set payment_status = 'completed', order_status = 'completed' where id in ($1, $2)`,
    sale,
    returned,
  )
  await sql(
    'insert into refunds (tenant_id, branch_id, total_amount) values ($1, $2, 40)',
    ...[company.id, company.branchId],
  )
  await sql(
    `insert into cash_register_sessions (branch_id, status, variance, closed_at)
     values ($1, 'closed', 30, now()), ($1, 'closed', -30, now()), ($1, 'closed', 500, now() - interval '2 days')`,
    company.branchId,
  )
  await sql(
    'insert into staff_attendance (branch_id, clock_out) values ($1, null), ($1, now())',
    company.branchId,
  )
  const figures = await readBranchFigures(company.branchId)
  expect(figures).toMatchObject({
    sales: { total: 60, count: 1 },
    before: { total: 0, count: 0 },
    refunds: { total: 40, count: 1 },
    cash_variance: 60,
    open_registers: 0,
    staff_on_shift: 1,
    open_tabs: 1,
    top_sellers: [{ name: 'Muffin', quantity: 3, total: 60 }],
  })
  expect(actionItems(figures).map(({ title }) => title)).toEqual([
    'Cash variance above tolerance',
    'No open registers',
  ])
})

it("goes on with the evening's figures after midnight, hour by hour", async () => {
  const tomorrow = addDays(today, 1)
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.setSystemTime(`${tomorrow}T00:30:00+02:00`)
  await signIn(company.people.customer_admin)
  await sql(
    `insert into cash_register_sessions (branch_id, terminal_id, user_id, status, opened_at, trading_date)
     values ($1, $2, $3, 'open', $4, $5)`,
    ...[company.branchId, company.terminalId, company.people.cashier.id, `${today}T17:00:00+02:00`, today],
  )
  await sell(84, { at: `${today}T20:15:00+02:00` })
  for (const amount of [20, 22]) await sell(amount, { at: `${tomorrow}T00:10:00+02:00` })
  await sell(30, { at: `${today}T00:20:00+02:00` })
  const figures = await readBranchFigures(company.branchId)
  expect(figures).toMatchObject({ trading_date: today, until: tomorrow, sales: { total: 156, count: 4 } })
  expect(hoursOf(figures).filter(({ now, before }) => now || before)).toEqual([
    { label: '20h', now: 84, orders: 1, before: 0 },
    { label: '0h', now: 42, orders: 2, before: 30 },
  ])
  expect(peakHour(figures)).toBe('0h')
  vi.useRealTimers()
})

it('names the earlier of two busy hours, by night too', () => {
  const hour = (hour: number, count: number) => ({ is_today: true, hour, count, total: count * 10 })
  const hours = [hour(1, 2), hour(14, 3), hour(11, 3), { ...hour(12, 8), is_today: false }]
  expect(peakHour({ hours })).toBe('11h')
  expect(peakHour({ hours: [] })).toBe('—')
  expect(hoursOf({ hours }).find(({ label }) => label === '12h')).toMatchObject({ now: 0, before: 80 })
  expect([hoursOf({ hours })[0]!.label, hoursOf({ hours: [] })[0]!.label]).toEqual(['1h', '6h'])
})
