/*
 * Runs the menu functions against a started test backend. One tenant gets five products, each
 * lacking something different or nothing, and a branch manager and then a customer admin read and
 * change what the app offers. The steps build on each other: later counts depend on what was
 * added, hidden or repriced before.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { type Client, clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { addWholeMenu, appMenuOf, isLive, showInApp, summariseAppMenu } from './appMenu'

/**
 * Hoisted because vi.mock is lifted above the imports, and its factory needs this object to exist
 * by then. The client stays null until somebody is signed in.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())
const query = (text: string, ...params: unknown[]) => backend.context.db.query(text, params)

it('offers what the till sells, and keeps hidden what somebody has hidden', async () => {
  const { id: tenantId, branchId, people } = await newTenant(backend)
  // Replaces the client inside the mocked module, so that the next server call is made as this
  // person.
  const as = async (person: keyof typeof people): Promise<Client> =>
    (core.backendClient = await clientFor(backend, people[person]))
  const read = appMenuOf(branchId).queryFn
  const named = async (name: string) => (await read()).find((item) => item.name === name)!
  const listings: [name: string, price: number | null, isAvailable: boolean, isShownOnTill: boolean][] = [
    ['Burger', 95, true, true],
    ['Wine', 60, true, true],
    ['Unpriced', null, true, true],
    ['Sold elsewhere', 40, false, true],
    ['Beef patty', 28, true, false],
  ]
  for (const [name, price, isAvailable, isShownOnTill] of listings) {
    await query(
      `with department as (insert into department_groups (tenant_id, name, show_on_pos) values ($1, $3, $6) returning id),
         product as (
           insert into products (customer_id, sku, name, retail_incl, department_group_id)
           select $1, $3, $3, 89, id from department returning id)
       insert into branch_products (branch_id, product_id, price, is_available) select $2, id, $4, $5 from product`,
      ...[tenantId, branchId, name, price, isAvailable, isShownOnTill],
    )
  }

  await as('branch_manager')
  expect((await named('Burger')).price).toBe(95)
  await expect(addWholeMenu(branchId)).rejects.toThrow('Manage Branches')
  await as('customer_admin')
  // Burger and Wine come in. Unpriced has no price, Sold elsewhere isn't available and Beef patty
  // is hidden on tills. The second call finds nothing left to add.
  expect([await addWholeMenu(branchId), await addWholeMenu(branchId)]).toEqual([2, 0])
  await showInApp(branchId, await named('Wine'), false)
  await showInApp(branchId, await named('Beef patty'), true)
  for (const blocked of ['Unpriced', 'Sold elsewhere']) {
    await expect(showInApp(branchId, await named(blocked), true)).rejects.toThrow('can go live')
  }

  // It leaves the branch for a while.
  await query(`delete from branch_products where branch_id = $1 and price = 60`, branchId)
  expect(await named('Wine')).toBeUndefined()
  await query(
    `insert into branch_products (branch_id, product_id, price) select $2, id, 65 from products where customer_id = $1 and name = 'Wine'`,
    ...[tenantId, branchId],
  )
  // Wine is back at 65, yet nothing is added and it isn't live below: its hidden place in the
  // app's menu outlasted its absence from the branch.
  expect(await addWholeMenu(branchId)).toBe(0)
  expect((await read()).filter(isLive).map(({ name }) => name)).toEqual(['Beef patty', 'Burger'])
  expect(summariseAppMenu(await read())).toMatchObject({ visible: 2, live: 2, ready: true })

  // The price of 95 is Burger's. It stays in the app's menu without being live, which leaves Beef
  // patty as the one live item.
  await query(`update branch_products set price = null where branch_id = $1 and price = 95`, branchId)
  expect(summariseAppMenu(await read())).toMatchObject({ live: 1, unpriced: 1, ready: false })
})
