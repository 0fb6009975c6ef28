import { afterAll, expect, it, vi } from 'vitest'
import { clientFor, newTenant, startTestBackend } from '../../../backend/testing'
import { createDeliveryOrder, deliveryOrdersOf, nextStatuses, setDeliveryOrderStatus } from './deliveryOrders'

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

  let order = await add()
  while (nextStatuses(order.status)[0]) {
    const [status] = nextStatuses(order.status)
    const seen = order
    order = await setDeliveryOrderStatus(seen, status!)
    await expect(setDeliveryOrderStatus(seen, status!)).rejects.toThrow('changed in the meantime')
  }
  expect(order).toMatchObject({ status: 'delivered', dispatched_at: expect.any(String) })
  const refused = await setDeliveryOrderStatus(await add(), 'rejected', 'Too far')
  expect(refused.delivery_notes).toBe('Gate 2\nRejected: Too far')
  expect((await deliveryOrdersOf(place)()).data).toHaveLength(2)
})
