import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import {
  type Backend,
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { searchEverything } from './globalSearch'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
let shop: Tenant
const KINDS = ['customer', 'branch', 'product', 'user'] as const

beforeAll(async () => {
  backend = await startTestBackend()
  const [mine, other] = [await newTenant(backend), await newTenant(backend)]
  shop = mine
  for (const [tenant, name] of [
    [mine, 'Mossel Bay'],
    [other, 'Mossel Point'],
  ] as const) {
    const { db } = backend.context
    await db.query('update customers set name = $2 where id = $1', [tenant.id, `${name} Group`])
    await db.query('update branches set name = $2 where id = $1', [tenant.branchId, name])
    await db.query(`insert into products (customer_id, name, sku) values ($1, $2, 'M')`, [
      tenant.id,
      `${name} mussels`,
    ])
    await db.query('update profiles set full_name = $2 where id = $1', [
      tenant.people.cashier.id,
      `${name} Jan`,
    ])
  }
  await backend.context.db.query(
    `insert into branches (customer_id, name, code) values ($1, 'Mossel Harbour', 'MH')`,
    [mine.id],
  )
})
afterAll(() => backend.close())

it('finds what the scope holds, and nothing of the companies beside it', async () => {
  core.backendClient = await clientFor(backend, await newPerson(backend, 'super_admin'))
  const find = async (scope: Parameters<typeof searchEverything>[1]) => {
    const { results, isPartial } = await searchEverything('mossel', scope, KINDS)
    expect(isPartial).toBe(false)
    return results.map(({ title }) => title).sort()
  }
  const company = { tenantId: shop.id, tenantName: 'Mossel Bay Group' }
  const inBranch = ['Mossel Bay', 'Mossel Bay Jan', 'Mossel Bay mussels']
  expect(await find({ type: 'branch', ...company, branchId: shop.branchId })).toEqual(inBranch)
  expect(await find({ type: 'customer', ...company })).toEqual([...inBranch, 'Mossel Harbour'].sort())
  expect(await find({ type: 'global' })).toHaveLength(9)
})

it('says when a part could not be searched, and shows the rest', async () => {
  const client = await clientFor(backend, shop.people.customer_admin)
  const from = client.from.bind(client)
  core.backendClient = Object.assign(client, {
    from: (table: string) => from((table === 'products' ? 'no_such_table' : table) as 'branches'),
  })
  const quiet = vi.spyOn(console, 'error').mockReturnValue()
  const { results, isPartial } = await searchEverything(
    'harbour',
    { type: 'customer', tenantId: shop.id },
    KINDS,
  )
  expect([results.map(({ title }) => title), isPartial]).toEqual([['Mossel Harbour'], true])
  quiet.mockRestore()
})
