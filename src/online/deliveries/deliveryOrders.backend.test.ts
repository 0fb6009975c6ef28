/*
 * Runs the delivery order functions against a started test backend, signed in as a branch user.
 * One order is walked to its end, a second is rejected, and a third must still be listed after a
 * hundred newer ones.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import {
  createDeliveryOrder,
  nextStatuses,
  readDeliveryOrders,
  setDeliveryOrderStatus,
} from './deliveryOrders'

/**
 * The mock is set up before the imports run, so its object must be hoisted too. The client is
 * filled in once the tenant exists.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())

it('goes from step to step, each taken once, and keeps why an order was refused', async () => {
  const { id: tenantId, branchId, people } = await newTenant(backend)
  core.backendClient = await clientFor(backend, people.branch_user)
  const place = { tenantId, branchId }
  const values = {
    customer_name: 'Thandi',
    delivery_address: '1 Long Street',
    customer_phone: '',
    delivery_notes: 'Gate 2',
    driver_name: '',
    driver_phone: '',
  }
  const add = () =>
    createDeliveryOrder(place)({ id: crypto.randomUUID(), isNew: true, values, changes: values, seen: {} })

  // Taking the first next status leads from pending through accepted, preparing, ready and
  // dispatched to delivered, which has none, so the loop ends.
  let order = await add()
  while (nextStatuses(order.status)[0]) {
    const [status] = nextStatuses(order.status)
    const seen = order
    order = await setDeliveryOrderStatus(seen, status!)
    // The same old row again: its status no longer matches the stored one.
    await expect(setDeliveryOrderStatus(seen, status!)).rejects.toThrow('changed in the meantime')
  }
  expect(order).toMatchObject({ status: 'delivered', dispatched_at: expect.any(String) })
  const refused = await setDeliveryOrderStatus(await add(), 'rejected', 'Too far')
  expect(refused.delivery_notes).toBe('Gate 2\nRejected: Too far')
  expect(await readDeliveryOrders(place)).toHaveLength(2)

  // An order under way stays in sight, however many have come since.
  const forgotten = await add()
  await backend.context.db.query(
    `insert into delivery_orders (branch_id, customer_name, delivery_address, status, created_at)
     select $1, 'Sipho', '2 Long Street', 'delivered', now() + interval '1 minute' from generate_series(1, 100)`,
    [branchId],
  )
  // The hundred delivered orders lie a minute ahead and fill the newest 100. The pending one comes
  // from the query for open orders, the two finished ones drop out: 100 + 1 = 101.
  const listed = await readDeliveryOrders(place)
  expect(listed.map(({ id }) => id)).toContain(forgotten.id)
  expect(listed).toHaveLength(101)
})
