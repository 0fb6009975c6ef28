import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { levelStatus, reorderLevels, saveLevels } from './reorderLevels'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

it('writes what was changed, clears what was emptied, and leaves all else to others', async () => {
  const tenant = await newTenant(backend)
  const place = { tenantId: tenant.id, branchId: tenant.branchId }
  const { db } = backend.context
  await db.query(
    `with product as (
       insert into products (customer_id, name, sku) select $1, name, name from unnest(array['Bread', 'Milk', 'Rice']) as name
       returning id, name)
     insert into branch_stock (branch_id, product_id, quantity, min_quantity)
     select $2, id, 5, case name when 'Milk' then 5 else 0 end from product`,
    [tenant.id, tenant.branchId],
  )
  core.backendClient = await clientFor(backend, tenant.people.branch_manager)
  const read = () => reorderLevels(tenant.branchId).queryFn()
  const shown = async () => (await read()).map((level) => [level.name, levelStatus(level)])
  expect(await shown()).toEqual([
    ['Milk', 'Below Min'],
    ['Bread', 'Not set'],
    ['Rice', 'Not set'],
  ])

  const rows = await read()
  const [milk, bread] = rows
  await saveLevels(place, rows, new Map([[bread!.id, { min_level: 2, lead_days: 0 }]]))
  // Somebody else has changed the one that stands below it, meanwhile.
  await db.query('update branch_stock set min_quantity = 1 where product_id = $1', [rows[2]!.id])
  await saveLevels(place, rows, new Map([[milk!.id, { min_level: null, max_level: null }]]))
  expect(await shown()).toEqual([
    ['Bread', 'OK'],
    ['Milk', 'Not set'],
    ['Rice', 'OK'],
  ])
  expect((await read())[0]!.lead_days).toBe(1)

  // Two have the same old page: one sets a maximum, the other what is ordered, and then a maximum too.
  const page = await read()
  const breadIs = (levels: object) => new Map([[bread!.id, levels]])
  await saveLevels(place, page, breadIs({ max_level: 30 }))
  await saveLevels(place, page, breadIs({ reorder_qty: 12 }))
  expect((await read())[0]).toMatchObject({ name: 'Bread', max_level: 30, reorder_qty: 12 })
  await expect(saveLevels(place, page, breadIs({ max_level: 20 }))).rejects.toThrow(/Bread: Somebody else/)

  core.backendClient = await clientFor(backend, tenant.people.branch_user)
  await expect(saveLevels(place, rows, new Map([[bread!.id, { min_level: 9 }]]))).rejects.toThrow()
})
