import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import {
  type Backend,
  type Client,
  clientFor,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { type Cursor, countRows, keyOf, type RowOf, readEveryRow, readRows, type Wanted } from './backendRows'
import type { DataFilter } from './filters'

let backend: Backend
let tenant: Tenant
let client: Client

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

beforeEach(async () => {
  tenant = await newTenant(backend)
  client = await clientFor(backend, tenant.people.customer_admin)
})

/** Sales as a till leaves them: many of one amount, and most without a name. */
async function sell(count: number) {
  await backend.context.db.exec(`
    insert into sales (branch_id, order_number, customer_name, total_amount, payment_method, created_at, trading_date)
    select '${tenant.branchId}', 'LS-' || n, case when n % 3 = 0 then 'Guest ' || n % 6 end, n % 4,
      (array['cash', 'card', null])[1 + n % 3], '2027-01-01T20:00:00Z'::timestamptz + n * interval '1 hour',
      '2027-01-01'::date + n / 10
    from generate_series(1, ${count}) n`)
}

const source = () =>
  client
    .from('sales')
    .select('id, order_number, customer_name, total_amount, payment_method, created_at, trading_date')
    .eq('branch_id', tenant.branchId)
type Sale = RowOf<typeof source>

const wanted = (change: Partial<Wanted<Sale>> = {}): Wanted<Sale> => ({
  source,
  search: '',
  searched: ['order_number', 'customer_name'],
  filters: [],
  sort: { key: 'created_at', direction: 'desc' },
  ...change,
})

async function readOn(query: Wanted<Sale>, rows: number, betweenPages = async () => {}) {
  const found: Sale[] = []
  for (let next: Cursor | undefined = { withoutValue: false }; next; ) {
    const page: Awaited<ReturnType<typeof readRows<Sale>>> = await readRows(query, next, rows)
    found.push(...page.rows)
    next = page.next
    await betweenPages()
  }
  return found
}

const all = (query: Wanted<Sale>) => readEveryRow(query, () => {}, new AbortController().signal)

it.each(['created_at', 'total_amount', 'customer_name', 'id'])(
  'reads on from the last row, each once, what has no value last: %s',
  async (key) => {
    await sell(40)
    const ways = (['asc', 'desc'] as const).flatMap((direction) =>
      ['id', 'order_number'].map((within) => ({ direction, within: key === 'id' ? key : within })),
    )
    for (const { direction, within } of ways) {
      const { rows } = await backend.context.db.query<{ id: string }>(
        `select id from sales where branch_id = $1 order by ${key} ${direction} nulls last, ${within} ${direction}`,
        [tenant.branchId],
      )
      const query = wanted({ sort: { key, direction }, within })
      const ids = (await readOn(query, 7)).map(({ id }) => id)
      expect(ids).toEqual(rows.map(({ id }) => id))
    }
  },
)

it('neither repeats nor leaves out a row when others come and go while somebody scrolls', async () => {
  await sell(20)
  const before = (await readOn(wanted(), 20)).map(({ id }) => id)
  const read = await readOn(wanted(), 5, async () => {
    await backend.context.db.query(
      `insert into sales (branch_id, order_number, created_at) values ($1, 'new', '2027-02-01')`,
      [tenant.branchId],
    )
  })
  expect(read.map(({ id }) => id)).toEqual(before)
})

it('reads and counts all that was found, past the end of a reply', async () => {
  await sell(2_300)
  const cash = wanted({ filters: [{ filter: METHOD, values: ['cash'] }] })
  expect(await countRows(wanted())).toBe(2_300)
  expect(await all(wanted())).toHaveLength(2_300)
  expect(await all(cash)).toHaveLength(await countRows(cash))
})

const METHOD: DataFilter<Sale> = { key: 'payment_method', label: 'Method', kind: 'choice' }
const MOMENT: DataFilter<Sale> = { key: 'created_at', label: 'Time', kind: 'days' }
const DAY: DataFilter<Sale> = { key: 'trading_date', label: 'Day', kind: 'days' }

it('filters by values, by none, and by days as they are here', async () => {
  await sell(30)
  const found = async (filter: DataFilter<Sale>, ...values: string[]) =>
    (await all(wanted({ filters: [{ filter, values }], sort: { key: 'created_at', direction: 'asc' } }))).map(
      ({ order_number }) => Number(order_number!.slice(3)),
    )
  expect(await found(METHOD, 'card', '')).toHaveLength(20)
  expect(await found(METHOD, 'card","cash')).toEqual([])
  // The first sale was made at eleven in the evening.
  expect(await found(MOMENT, '..2027-01-01')).toEqual([1])
  expect(await found(MOMENT, '2027-01-03..')).toEqual([26, 27, 28, 29, 30])
  expect(await found(DAY, '2027-01-02..2027-01-02')).toEqual([10, 11, 12, 13, 14, 15, 16, 17, 18, 19])
})

it('searches for what was typed, whatever the backend would make of its characters', async () => {
  const names = ['50% off', 'a_b', 'a"b', 'a\\b', 'Smith, J. (Jnr)', 'a*b', 'axb']
  for (const name of names) {
    await backend.context.db.query('insert into sales (branch_id, customer_name) values ($1, $2)', [
      tenant.branchId,
      name,
    ])
  }
  const found = async (search: string) =>
    (await all(wanted({ search }))).map(({ customer_name }) => customer_name).sort()
  expect(await found('0% O')).toEqual(['50% off'])
  expect(await found('a_b')).toEqual(['a_b'])
  expect(await found('a"b')).toEqual(['a"b'])
  expect(await found('a\\b')).toEqual(['a\\b'])
  expect(await found(' smith, j. (j')).toEqual(['Smith, J. (Jnr)'])
  expect(await found('a*b')).toContain('a*b')
})

it('finds a phone number in whichever way it was typed', async () => {
  await backend.context.db.query(
    `insert into sales (branch_id, order_number, customer_name) values ($1, '+27821234567', 'Anna'), ($1, '0829999999', 'Ben')`,
    [tenant.branchId],
  )
  const found = async (search: string) =>
    (await all(wanted({ search, phones: ['order_number'] }))).map(({ customer_name }) => customer_name)
  expect(await found('082 123 4567')).toEqual(['Anna'])
  expect(await found('+27829999999')).toEqual(['Ben'])
})

it('finds a row by what it names, and shows that whatever it was found by', async () => {
  const { rows } = await backend.context.db.query<{ id: string }>(
    `insert into fin_suppliers (tenant_id, name) values ($1, 'ABC Foods'), ($1, 'Dairy, Inc.') returning id`,
    [tenant.id],
  )
  await backend.context.db.query(
    `insert into purchase_orders (tenant_id, branch_id, po_number, supplier_id) values
       ($1, $2, 'PO-1', $3), ($1, $2, 'PO-2', $4), ($1, $2, 'PO-3', null)`,
    [tenant.id, tenant.branchId, ...rows.map(({ id }) => id)],
  )
  const source = () => client.from('purchase_orders').select('id, po_number, supplier:fin_suppliers(name)')
  async function found(search: string) {
    const query: Wanted<RowOf<typeof source>> = {
      source,
      search,
      searched: ['po_number', 'fin_suppliers.name'],
      filters: [],
      sort: { key: 'po_number', direction: 'asc' },
    }
    const orders = await readEveryRow(query, () => {})
    expect(await countRows(query)).toBe(orders.length)
    return orders.map(({ po_number, supplier }) => [po_number, supplier?.name])
  }
  expect(await found('abc')).toEqual([['PO-1', 'ABC Foods']])
  expect(await found('dairy, i')).toEqual([['PO-2', 'Dairy, Inc.']])
  expect(await found('PO-2')).toEqual([['PO-2', 'Dairy, Inc.']])
  expect(await found('po-')).toHaveLength(3)
})

it('names a list by its table first, so that a change to the table finds it', () => {
  expect(keyOf(wanted())[0]).toBe('sales')
  expect(keyOf(wanted())).toEqual(keyOf(wanted({ sort: { key: 'id', direction: 'asc' } })))
  expect(keyOf(wanted())).not.toEqual(keyOf(wanted({ search: 'x' })))
})
