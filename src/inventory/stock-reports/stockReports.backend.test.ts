/*
 * Runs the report queries against a real test backend with one tenant, one branch and three
 * products. The mocked client module hands out whichever client the tests put into core, so
 * queries run with the rights of that person. The tests share one database and build on each
 * other: the first inserts the counts, and the last reads the newest of them, so their order
 * matters.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import {
  countCoverage,
  negativeStock,
  postedCounts,
  recordCard,
  type StockReportScope,
  searchCardProducts,
  stockLosses,
} from './stockReports'
import { lastCount, variancesOf } from './stockVariance'

/**
 * Mocks are lifted above the imports, so the object they return has to be lifted as well. Its
 * client is filled in later, and the queries read it at the time of each call.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())
const tenant = await newTenant(backend)
core.backendClient = await clientFor(backend, tenant.people.branch_manager)
const { branchId } = tenant
/**
 * No branch is chosen, so the whole tenant is meant, and negativeStock falls back on the list of
 * branches.
 */
const scope: StockReportScope = {
  tenantId: tenant.id,
  organisation: '',
  logoUrl: undefined,
  branchId: undefined,
  branch: undefined,
  branches: [{ id: branchId, name: 'Main' }],
  from: '2026-03-01',
  to: '2026-03-31',
}

/**
 * Table and column names go into the statement as they are, so they must come from this file;
 * values travel as parameters. Three keys give $1,$2,$3, and the table needs an id column to
 * return.
 */
async function insert(table: string, row: Record<string, unknown>): Promise<string> {
  const columns = Object.keys(row)
  const { rows } = await backend.context.db.query<{ id: string }>(
    `insert into ${table} (${columns}) values (${columns.map((_, place) => `$${place + 1}`)}) returning id`,
    Object.values(row),
  )
  return rows[0]!.id
}
const newProduct = (name: string) => insert('products', { customer_id: tenant.id, name, sku: name })
/**
 * Promise.all keeps the order of the names, whichever insert ends first. The percent sign in the
 * first name is there for the search test.
 */
const [milk, bread, rice] = await Promise.all(['100% milk', 'Bread', 'Rice'].map(newProduct))

/**
 * A variance of null stands for a line that nobody has counted.
 */
type Line = [product: string, variance: number | null, value: number]
/**
 * Each count starts and is posted at the same moment and takes 20 minutes, which is what the
 * coverage has to find.
 */
async function newCount(postedAt: string, lines: Line[], total = 0) {
  const stocktake_id = await insert('stocktakes', {
    tenant_id: tenant.id,
    branch_id: branchId,
    status: 'posted',
    started_at: postedAt,
    completed_at: new Date(Date.parse(postedAt) + 20 * 60_000),
    posted_at: postedAt,
    total_variance_value: total,
  })
  for (const [product_id, variance, value] of lines) {
    await insert('stocktake_items', {
      tenant_id: tenant.id,
      branch_id: branchId,
      stocktake_id,
      product_id,
      system_qty: 50,
      counted_qty: variance === null ? null : 50 + variance,
      variance_qty: variance,
      variance_value: value,
      cost_price: 10,
    })
  }
}

it('adds up what counts have found, by local days', async () => {
  // Half past eleven at night on 28 February, and half past midnight on 1 March.
  await newCount('2026-02-28T21:30:00Z', [[milk!, -9, -90]])
  // Only two of these three lines are counted, hence the coverage of 67 per cent, and -20 and 5
  // give the net of -15.
  await newCount('2026-02-28T22:30:00Z', [
    [milk!, -2, -20],
    [bread!, 1, 5],
    [rice!, null, 0],
  ])
  await newCount('2026-03-31T21:59:00Z', [[bread!, -1, -20]])
  // As an earlier system has left it: without values by line.
  await newCount('2026-03-15T10:00:00Z', [[rice!, -3, 0]], -30)

  // Without values by line, the net falls back on the total of the count itself, here -30, while
  // loss and gain stay at 0.
  expect(await postedCounts(scope).queryFn()).toMatchObject([
    { lines: 3, variance_lines: 2, loss: -20, gain: 5, net: -15 },
    { loss: 0, gain: 0, net: -30 },
    { loss: -20, net: -20 },
  ])
  const losses = await stockLosses(scope).queryFn()
  // Milk is short by 2 and not 11, since the February count lies outside the period. Bread's
  // surplus of 1 does not make up for its shortage. Both lost 20, so the larger shortage comes
  // first.
  expect(losses.map(({ product_name, shortage, loss }) => [product_name, shortage, loss])).toEqual([
    ['100% milk', -2, -20],
    ['Bread', -1, -20],
    ['Rice', -3, 0],
  ])
  const coverage = await countCoverage({ ...scope, branchId }).queryFn()
  expect(coverage.map(({ percent, minutes }) => [Math.round(percent), minutes])).toEqual([
    [100, 20],
    [100, 20],
    [67, 20],
  ])

  // Somebody from another tenant gets nothing even when asking for this tenant's id. The manager's
  // client must be put back for the tests that follow.
  core.backendClient = await clientFor(backend, (await newTenant(backend)).people.customer_admin)
  expect(await postedCounts(scope).queryFn()).toEqual([])
  core.backendClient = await clientFor(backend, tenant.people.branch_manager)
})

it('tells a product’s movements with their balance, and finds it by signs that mean something to filters', async () => {
  expect(await searchCardProducts(tenant.id, '0% m')).toMatchObject([{ id: milk }])
  // These signs mean something to a pattern or a filter list; taken literally they match no
  // product, so the answer is empty and neither everything nor an error.
  expect(await searchCardProducts(tenant.id, '%,(')).toEqual([])
  const place = { branchId, productId: milk!, from: '2026-03-01', to: '2026-03-02' }
  expect(await recordCard(place).queryFn()).toEqual({ movements: [], onHand: null })
  const moved = (quantity: number, created_at: string, balance_after: number | null) =>
    insert('stock_movements', {
      branch_id: branchId,
      product_id: milk,
      movement_type: 'adjustment',
      quantity,
      created_at,
      balance_after,
    })
  // Midnight on 1 March by local time, two hours ahead of UTC, so it is the first moment inside
  // the period. The last insert falls on midnight of 3 March and is just outside.
  await moved(5, '2026-02-28T22:00:00Z', 5)
  await moved(-2, '2026-03-01T10:00:00Z', null)
  await moved(1, '2026-03-02T21:59:59.5Z', 6)
  await moved(9, '2026-03-02T22:00:00Z', 15)
  await insert('branch_stock', { branch_id: branchId, product_id: milk, quantity: -4 })
  const { movements, onHand } = await recordCard(place).queryFn()
  // The balance is summed from the quantities, 5, then 3, then 4, and ignores the stored 6. A
  // movement without a stored balance is marked as unapplied.
  expect(movements.map(({ balance, isUnapplied }) => [balance, isUnapplied])).toEqual([
    [5, false],
    [3, true],
    [4, false],
  ])
  expect(onHand).toBe(-4)
  expect(await negativeStock(scope).queryFn()).toMatchObject([{ product_name: '100% milk', quantity: -4 }])
})

it('grades how far a count is from the system', async () => {
  // Exactly 20 and exactly 10 per cent still belong to the lower grade. With nothing in the system
  // there is no base for a percentage, so 500 found is 0 per cent, yet low and not ok. The impacts
  // come from the base price of 10, as the cost price is 0.
  const cases = [
    [50, 38, -24, 'high', 120],
    [100, 120, 20, 'medium', 200],
    [100, 110, 10, 'low', 100],
    [0, 500, 0, 'low', 5000],
    [7, 7, 0, 'ok', 0],
  ] as const
  for (const [system_qty, counted_qty, percent, risk, impact] of cases) {
    const line = { id: '', system_qty, counted_qty, cost_price: 0, products: { name: '', base_price: 10 } }
    expect(variancesOf([line])[0]).toMatchObject({ percent, risk, impact })
  }
  expect((await lastCount(branchId).queryFn())!.variances).toMatchObject([{ product: 'Bread', variance: -1 }])
})
