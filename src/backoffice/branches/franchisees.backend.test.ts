/*
 * Follows one store from owner to owner on a test backend and checks after each move who still has
 * access. The steps build on each other, so their order matters.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newPerson, newTenant, startTestBackend } from '../../../backend/testing'
import { administratorsQuery, moveStore } from './franchisees'

/**
 * Hoisted along with the mock that returns it; whoever's client is put in here is the one that the
 * moves are made as.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

const query = async <Row>(text: string, values: unknown[]) =>
  (await backend.context.db.query<Row & object>(text, values)).rows as Row[]

it('hands a store over with the access to it', async () => {
  const tenant = await newTenant(backend)
  const [old, next] = await query<{ id: string }>(
    `insert into franchisees (customer_id, name) values ($1, 'Old'), ($1, 'New') returning id`,
    [tenant.id],
  )
  // A second store that the new franchisee already runs, so that the buyer is one of its
  // administrators before the first store changes hands.
  const [second] = await query<{ id: string }>(
    `insert into branches (customer_id, name, code, franchisee_id) values ($1, 'Second', $2, $3) returning id`,
    [tenant.id, `S${tenant.id.slice(0, 6)}`, next!.id],
  )
  const store = tenant.branchId
  const seller = await newPerson(backend, 'franchisee_admin', { tenantId: tenant.id, branchId: store })
  const buyer = await newPerson(backend, 'franchisee_admin', { tenantId: tenant.id, branchId: second!.id })
  /** Without an assignment row rules show him nothing of the store. */
  const runs = async ({ id }: typeof seller) =>
    (await query('select from user_assignments where user_id = $1 and branch_id = $2', [id, store]))
      .length === 1

  core.backendClient = await clientFor(backend, seller)
  // A franchisee's own administrator can't give the store away, and the list of the other's
  // administrators stays empty for him.
  await expect(moveStore({ storeId: store, franchiseeId: next!.id })).rejects.toThrow('permission denied')
  expect(await administratorsQuery(next!.id).queryFn()).toEqual([])

  core.backendClient = await clientFor(backend, tenant.people.customer_admin)
  await moveStore({ storeId: store, franchiseeId: old!.id })
  // The seller keeps his access when the store goes to the old franchisee.
  expect(await runs(seller)).toBe(true)
  const administrators = (await administratorsQuery(next!.id).queryFn()).map(({ user_id }) => user_id)
  expect(administrators).toEqual([buyer.id])
  // The seller's id is slipped in beside the buyer's. Only the buyer ends up with the store, so
  // being named isn't enough to keep it.
  await moveStore({ storeId: store, franchiseeId: next!.id, administrators: [...administrators, seller.id] })
  expect([await runs(seller), await runs(buyer)]).toEqual([false, true])
  // With no franchisee given, the store goes to none of them, and the buyer loses his access as
  // well.
  await moveStore({ storeId: store })
  expect(await runs(buyer)).toBe(false)
})
