import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { countRows, readRows, type Wanted } from '@/ui/dataTable/backendRows'
import { clientFor, newTenant, startTestBackend, type Tenant } from '../../../backend/testing'
import {
  exportStockCsv,
  initialiseMissingStock,
  loadBranchStock,
  type StockRow,
  stockLevelStatus,
  updateStockField,
} from './stock'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

let tenant: Tenant
const sql = async (text: string) => (await backend.context.db.query<Record<string, string>>(text)).rows
const list = async (source: ReturnType<typeof loadBranchStock>, more: Partial<Wanted<StockRow>> = {}) => {
  const wanted = { source, search: '', searched: ['product_name', 'sku'], filters: [], ...more }
  const sorted = { ...wanted, sort: { key: 'quantity', direction: 'asc' } } as Wanted<StockRow>
  const { rows } = await readRows(sorted, { withoutValue: false }, 100)
  expect(await countRows(sorted)).toBe(rows.length)
  return rows
}

beforeEach(async () => {
  tenant = await newTenant(backend)
  await sql(`with food as (
      insert into department_groups (tenant_id, name) values ('${tenant.id}', 'Food') returning id
    ), bread as (
      insert into department_groups (tenant_id, name, parent_id) select '${tenant.id}', 'Bread', id from food returning id
    ), closed as (
      insert into branches (customer_id, name, code, is_active) values ('${tenant.id}', 'Closed', 'CLO', false)
    ), airport as (
      insert into branches (customer_id, name, code) values ('${tenant.id}', 'Airport', 'AIR')
    )
    insert into products (customer_id, name, sku, department_group_id, is_active)
    select '${tenant.id}', name, name, (select id from bread where name <> 'Soap'), name <> 'Old roll'
    from unnest('{Rye,Roll,Soap,Old roll}'::text[]) name`)
  core.backendClient = await clientFor(backend, tenant.people.customer_admin)
})

it('creates each missing record once, at every open branch or at one', async () => {
  const { id: tenantId, branchId } = tenant
  const scope = { tenantId, isDemoMode: false }
  expect(await initialiseMissingStock({ ...scope, branchId })).toEqual({ records: 3, branches: 1 })
  expect(await initialiseMissingStock(scope)).toEqual({ records: 3, branches: 1 })
  expect(await initialiseMissingStock(scope)).toEqual({ records: 0, branches: 0 })
  expect(await list(loadBranchStock(scope))).toHaveLength(6)
})

it('finds the shelves of a branch by level, words and department', async () => {
  const { id: tenantId, branchId } = tenant
  const scope = { tenantId, branchId, isDemoMode: false }
  await initialiseMissingStock(scope)
  await sql(`update branch_stock set quantity = amount, min_quantity = 2, max_quantity = 0
    from products join (values ('Rye', 2.5), ('Roll', 2), ('Soap', -1)) as set (name, amount) using (name)
    where products.id = product_id and customer_id = '${tenantId}'`)
  const rows = await list(loadBranchStock(scope))
  const levels = rows.map((row) => [row.product_name, stockLevelStatus(row), row.stock_level])
  expect(levels).toEqual([
    ['Soap', 'Out of Stock', 'out'],
    ['Roll', 'Low Stock', 'low'],
    ['Rye', 'In Stock', 'in'],
  ])
  const low = { filter: { key: 'stock_level', label: '', kind: 'choice' }, values: ['low'] } as const
  expect(await list(loadBranchStock(scope), { filters: [low], search: 'ro' })).toMatchObject([
    { sku: 'Roll' },
  ])

  const departments = (await sql(`select id, name, parent_id from department_groups
    where tenant_id = '${tenantId}' order by name`)) as { id: string; name: string; parent_id: string }[]
  const food = departments.find(({ name }) => name === 'Food')!
  expect(await list(loadBranchStock(scope, departments, food.id))).toHaveLength(2)
  // The columns that other programs read, a level of nought among them.
  expect(exportStockCsv(rows).csv.split('\n')[1]).toMatch(/^Soap,Soap,[^,]*,[^,]*,-1,2,0,Out of Stock,$/)
})

it('sets one figure as it was typed, and only for who keeps the branch', async () => {
  const { id: tenantId, branchId } = tenant
  await initialiseMissingStock({ tenantId, isDemoMode: false })
  const rows = await list(loadBranchStock({ tenantId, isDemoMode: false }))
  const own = rows.find((row) => row.branch_id === branchId)!
  const other = rows.find((row) => row.branch_id !== branchId)!
  core.backendClient = await clientFor(backend, tenant.people.branch_manager)
  // A sale comes between his look and his typing.
  await sql(`update branch_stock set quantity = 7 where id = '${own.id}'`)
  expect(await updateStockField(own.id, 'min_quantity', 3.7)).toMatchObject({
    quantity: 7,
    min_quantity: 3.7,
    last_restocked_at: null,
  })
  expect((await updateStockField(own.id, 'quantity', 12)).last_restocked_at).not.toBeNull()
  await expect(updateStockField(other.id, 'quantity', 12)).rejects.toThrow('you may not change this record')
})
