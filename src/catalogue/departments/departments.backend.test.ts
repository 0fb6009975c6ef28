import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { type Backend, clientFor, newTenant, startTestBackend, type Tenant } from '../../../backend/testing'
import {
  createDepartment,
  deleteDepartment,
  departmentTree,
  loadDepartmentsData,
  saveDepartmentAssignments,
  toggleDepartmentActive,
} from './departments'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
let shop: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
  shop = await newTenant(backend)
  core.backendClient = await clientFor(backend, shop.people.branch_manager)
})
afterAll(() => backend.close())

async function create(name: string, parentId: string | null = null, id: string = crypto.randomUUID()) {
  await createDepartment(shop.id, { id, name, parentId, description: null, sortOrder: 0 })
  return id
}

async function addProducts(count: number): Promise<string[]> {
  const { rows } = await backend.context.db.query<{ id: string }>(
    `insert into products (customer_id, name, sku)
     select $1, 'Tea', gen_random_uuid() from generate_series(1, $2::integer) returning id`,
    [shop.id, count],
  )
  return rows.map(({ id }) => id)
}

it('makes one department of a form that is sent again, with what was corrected meanwhile', async () => {
  const id = await create('Deli')
  await create('Delicatessen', null, id)
  const { departments } = await loadDepartmentsData(shop.id)
  expect(departments).toMatchObject([{ id, name: 'Delicatessen', is_active: true }])
  await deleteDepartment({ id })
})

it('deletes a department only when nothing stands in it, listed or not', async () => {
  const major = await create('Drinks')
  const minor = await create('Tea', major)
  const [sold, old] = await addProducts(2)
  await saveDepartmentAssignments(minor, { added: [sold!, old!], removed: [] })
  await backend.context.db.query('update products set is_active = false where id = $1', [old])
  await toggleDepartmentActive({ id: minor, is_active: true })

  const data = await loadDepartmentsData(shop.id)
  expect(departmentTree(data, true)).toMatchObject([{ productCount: 1, minors: [{ productCount: 1 }] }])
  expect(departmentTree(data, false)).toMatchObject([{ productCount: 0, minors: [] }])

  for (const id of [major, minor]) await expect(deleteDepartment({ id })).rejects.toThrow(/1 product\(s\)/)
  await saveDepartmentAssignments(minor, { added: [], removed: [sold!] })
  await expect(deleteDepartment({ id: major })).rejects.toThrow(/1 minor department\(s\)/)
  await deleteDepartment({ id: minor })
  await deleteDepartment({ id: major })
  expect((await loadDepartmentsData(shop.id)).departments).toEqual([])
})

it('takes out of a department only what still stands there', async () => {
  const [here, there] = [await create('Here'), await create('There')]
  // More than one request can name.
  const products = await addProducts(201)
  expect(await saveDepartmentAssignments(here, { added: products, removed: [] })).toBe(201)
  const [moved, left] = products
  await saveDepartmentAssignments(there, { added: [moved!], removed: [] })
  expect(await saveDepartmentAssignments(here, { added: [], removed: [moved!, left!] })).toBe(1)
  const data = await loadDepartmentsData(shop.id)
  expect(data.products.find(({ id }) => id === moved)?.department_group_id).toBe(there)
})
