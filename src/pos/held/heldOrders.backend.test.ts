import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { drainAll } from '@/terminal/queue/drainAll'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { type Backend, startTestBackend, type Tenant } from '../../../backend/testing'
import { suspendForLater } from '../till/saleOperations'
import { testTill } from '../till/testTill'
import type { Till } from '../till/till'
import { holdCurrentOrder, recallOrder, removeHeldOrder } from './heldOrderActions'
import { readOrdersOfBranch, readOrdersOnDevice } from './heldOrders'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
vi.mock('@/core/connectivity/connectivity', () => ({ probeConnectivity: async () => navigator.onLine }))

let backend: Backend
let tenant: Tenant
const device = newDevice()
for (const method of ['warn', 'info', 'error'] as const)
  vi.spyOn(console, method).mockImplementation(() => {})

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  localStorage.clear()
  device.onLine = true
  await offlineStorage.clear(STORES.PENDING_SALES)
  tenant = await signedInTill(backend)
})

const opened = (): Till =>
  testTill({
    session: { branch_id: tenant.branchId, customer_id: tenant.id, terminal_id: tenant.terminalId } as never,
  })
const ringUp = (on: Till, name: string) => on.cart.addToCart({ productId: `quote-${name}`, name, price: 30 })
const onScreen = (on: Till) => on.cart.readCart().lines.map(({ name }) => name)
const ofBranch = () => readOrdersOfBranch(tenant.branchId)
const onDevice = () => readOrdersOnDevice(tenant.branchId)

const RECALLS = 'tillora.heldOrderRecalls'

/** The backend does what it is asked, and nobody hears of it. */
async function withoutAnswer(act: () => Promise<unknown>) {
  const request = fetch
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
    await request(...call)
    throw new TypeError('Failed to fetch')
  })
  await act()
  vi.stubGlobal('fetch', request)
}

it('gives an order that two tills take back at once to one of them', async () => {
  const [first, second] = [opened(), opened()]
  ringUp(first, 'Cola')
  expect(await holdCurrentOrder(first, 'Thandi')).toBe(true)
  expect(onScreen(first)).toEqual([])
  const [order] = await ofBranch()
  expect(order).toMatchObject({ customer_name: 'Thandi', order_type: 'takeaway' })

  const read = localStorage.getItem
  // Neither of two tills knows what the other one asks for.
  localStorage.getItem = (key) => (key === RECALLS ? null : read(key))
  const isTaken = await Promise.all([first, second].map((on) => recallOrder(on, order!)))
  localStorage.getItem = read
  localStorage.removeItem(RECALLS)
  expect(isTaken.toSorted()).toEqual([false, true])
  expect([...onScreen(first), ...onScreen(second)]).toEqual(['Cola'])
  expect(await ofBranch()).toEqual([])
})

it('keeps an order in the list of the till that took it and heard no answer', async () => {
  const [asking, other] = [opened(), opened()]
  ringUp(asking, 'Cola')
  await holdCurrentOrder(asking, '')
  const [order] = await ofBranch()
  await withoutAnswer(() => recallOrder(asking, order!))
  expect(onScreen(asking)).toEqual([])

  const [kept] = await ofBranch()
  expect(kept).toMatchObject({ id: order!.id })
  const notes = localStorage.getItem(RECALLS)!
  localStorage.removeItem(RECALLS)
  expect(await recallOrder(other, order!)).toBe(false)
  localStorage.setItem(RECALLS, notes)
  expect(await recallOrder(asking, kept!)).toBe(true)
  expect(onScreen(asking)).toEqual(['Cola'])
  expect(await ofBranch()).toEqual([])
})

it('leaves on the screen what is scanned while an order is on its way to the branch', async () => {
  const pos = opened()
  ringUp(pos, 'Cola')
  const holding = holdCurrentOrder(pos, 'First')
  ringUp(pos, 'Bread')
  await holding
  expect(onScreen(pos)).toEqual(['Bread'])
  expect(await ofBranch()).toMatchObject([{ cart_data: [{ name: 'Cola' }] }])
})

it('leaves no second copy with the branch when nobody hears that an order was suspended', async () => {
  const pos = opened()
  ringUp(pos, 'Cola')
  await withoutAnswer(() => suspendForLater(pos))
  expect(onScreen(pos)).toEqual(['Cola'])
  expect(await onDevice()).toEqual([])
  await drainAll()
  expect(await ofBranch()).toEqual([])
})

it('offers an order to nobody else that is taken back while its upload is on its way', async () => {
  const pos = opened()
  device.onLine = false
  ringUp(pos, 'Cola')
  await holdCurrentOrder(pos, 'Thandi')
  const [order] = await onDevice()
  device.onLine = true
  const request = fetch
  let isTaken: Promise<boolean> | undefined
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
    if (!isTaken && String(call[1]?.body).includes('"action":"sync_held_order"')) {
      isTaken = recallOrder(pos, order!)
      await isTaken
    }
    return request(...call)
  })
  await drainAll()
  vi.stubGlobal('fetch', request)
  expect(await isTaken).toBe(true)
  expect(onScreen(pos)).toEqual(['Cola'])
  expect(await ofBranch()).toEqual([])
})

it('puts the sale on the screen aside for the one that comes back', async () => {
  const pos = opened()
  ringUp(pos, 'Cola')
  await holdCurrentOrder(pos, 'First')
  ringUp(pos, 'Bread')
  pos.cart.setDiscountAmount(5)
  const [first] = await ofBranch()
  await recallOrder(pos, first!)
  expect(onScreen(pos)).toEqual(['Cola'])
  expect(pos.readTotals().total).toBe(30)
  expect(await ofBranch()).toMatchObject([{ cart_data: [{ name: 'Bread' }] }])
})

it('parks without a line, and leaves an order that was uploaded since to whoever took it', async () => {
  const [pos, other] = [opened(), opened()]
  device.onLine = false
  for (const name of ['Cola', 'Bread', 'Milk']) {
    ringUp(pos, name)
    expect(await holdCurrentOrder(pos, name)).toBe(true)
  }
  const named = async (name: string) =>
    (await onDevice()).find(({ customer_name }) => customer_name === name)!
  const [cola, bread] = [await named('Cola'), await named('Bread')]
  await recallOrder(pos, cola)
  await removeHeldOrder(pos, await named('Milk'))
  device.onLine = true
  // Taken back and removed here, they never reach the others.
  await drainAll()
  expect((await ofBranch()).map(({ customer_name }) => customer_name)).toEqual(['Bread'])
  expect(await onDevice()).toEqual([])

  expect(await recallOrder(other, (await ofBranch())[0]!)).toBe(true)
  pos.cart.clearCart()
  // From the list as it was shown before the upload.
  expect(await recallOrder(pos, bread)).toBe(false)
  expect([...onScreen(pos), ...onScreen(other)]).toEqual(['Bread'])
})

it('keeps an order away that reaches the backend after it was taken back or removed', async () => {
  const pos = opened()
  const request = fetch
  const late: (() => Promise<unknown>)[] = []
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
    late.push(() => request(...call))
    throw new TypeError('Failed to fetch')
  })
  for (const name of ['Cola', 'Bread']) {
    ringUp(pos, name)
    await holdCurrentOrder(pos, name)
  }
  vi.stubGlobal('fetch', request)
  const [cola, bread] = await onDevice()
  await recallOrder(pos, cola!)
  await removeHeldOrder(pos, bread!)
  await drainAll()
  for (const arrive of late) await arrive()
  expect(await ofBranch()).toEqual([])
})
