import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { setProductActive } from '@/catalogue/products/products'
import { RowChangedError } from '@/core/writes'
import { till as page } from '@/testing/tillClient'
import {
  type Backend,
  clientFor,
  newPerson,
  newTenant,
  type Person,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { hideItems, menuDepartments, readMenuVisibility, showDepartment, showItems } from './menuVisibility'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))

let backend: Backend
let tenant: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
})
afterAll(() => backend.close())

const openAs = async (person: Person) => {
  page.client = await clientFor(backend, person)
}

async function newDepartment(...products: string[]) {
  const { rows } = await backend.context.db.query<{ id: string }>(
    `with department as (insert into department_groups (tenant_id, name) values ($1, 'Grill') returning id)
     insert into products (customer_id, name, sku, department_group_id)
     select $1, name, gen_random_uuid(), id from department, unnest($2::text[]) name returning department_group_id as id`,
    [tenant.id, products],
  )
  const { id } = rows[0]!
  const read = async () => {
    const found = await readMenuVisibility(tenant.id)
    return {
      ...menuDepartments(found).find((department) => department.id === id)!,
      products: found.products.filter(({ department_group_id }) => department_group_id === id),
    }
  }
  const shown = async () =>
    (await read()).products.filter(({ is_active }) => is_active).map(({ name }) => name)
  const idOf = async (name: string) => (await read()).products.find((product) => product.name === name)!.id
  return { id, read, shown, idOf }
}

it('brings back what went with a department, and not what was off before or has gone off since', async () => {
  await openAs(tenant.people.branch_manager)
  const grill = await newDepartment('Burger', 'Chop', 'Old special', 'Steak')
  await setProductActive(await grill.idOf('Old special'), false)

  expect(await hideItems((await grill.read()).shown)).toBe(3)
  expect(await grill.shown()).toEqual([])
  expect(await showItems((await grill.read()).hiddenTogether)).toBe(3)
  expect(await grill.shown()).toEqual(['Burger', 'Chop', 'Steak'])

  await hideItems((await grill.read()).shown)
  const chop = await grill.idOf('Chop')
  await setProductActive(chop, true)
  await setProductActive(chop, false)
  await showItems((await grill.read()).hiddenTogether)
  expect(await grill.shown()).toEqual(['Burger', 'Steak'])
})

it('says so to whoever may not change what tills show, and leaves a locked menu to head office', async () => {
  const grill = await newDepartment('Burger')
  const { shown } = await grill.read()
  const attempts = [
    () => hideItems(shown),
    () => setProductActive(shown[0]!, false),
    () => showDepartment({ id: grill.id, isShown: false }),
  ]
  await openAs(tenant.people.cashier)
  for (const attempt of attempts) await expect(attempt()).rejects.toThrow(RowChangedError)

  const setLevel = async (person: Person, menu_control_level: string) => {
    const client = await clientFor(backend, person)
    const { data } = await client
      .from('customers')
      .update({ menu_control_level })
      .eq('id', tenant.id)
      .select('id')
    return data?.length
  }
  const franchisee = await newPerson(backend, 'franchisee_admin', { tenantId: tenant.id })
  expect(await setLevel(franchisee, 'franchisor')).toBe(0)
  expect(await setLevel(tenant.people.customer_admin, 'franchisor')).toBe(1)
  const { rows } = await backend.context.db.query(
    `select user_id, record_id, old_data, new_data from audit_logs where action_type = 'menu_control_changed'`,
  )
  expect(rows).toEqual([
    {
      user_id: tenant.people.customer_admin.id,
      record_id: tenant.id,
      old_data: { menu_control_level: 'branch' },
      new_data: { menu_control_level: 'franchisor' },
    },
  ])

  await openAs(tenant.people.branch_manager)
  for (const attempt of attempts) await expect(attempt()).rejects.toThrow('Menu locked')
  expect(await grill.shown()).toEqual(['Burger'])
  await openAs(tenant.people.customer_admin)
  expect(await hideItems(shown)).toBe(1)
})
