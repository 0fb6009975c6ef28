/*
 * Takes queued sales and parked orders through the whole upload, from the device's store to the
 * rows of a test backend, and breaks something on the way: the record, the sign-in, the device's
 * trust, the line or the answer. A test usually queues what the shop rang up, sets up the trouble,
 * runs the sync, mends the trouble and syncs again. It then compares the summary on the device
 * with what arrived. Each test starts with an empty queue and a new shop, while the backend and
 * the device are shared.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { LocalHeldOrder, QueuedSale } from '@/device/queue/queueRecords'
import { forgetTerminalRefusal, getTerminalAuth } from '@/device/terminalAuth'
import { newDevice, signInTerminal } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { till } from '@/testing/tillClient'
import { type Backend, clientFor, startTestBackend } from '../../../backend/testing'
import { expectAllArrived } from '../../../drills/arrived'
import { randomFrom } from '../../../drills/random'
import { openShop, ringUp, type Shop } from '../../../drills/shop'
import { drainAll } from './drainAll'
import { holdOrderLocal, listLocalHeldOrders, markLocalHeldRecalled } from './heldOrders'
import { getOfflineSyncSummary, queueOfflineSale, syncOfflineSales } from './offlineQueue'
import { listPendingItems, reconcileGhostQueueItems, repairSinglePendingItem } from './queueRepair'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
// The probe goes by navigator.onLine alone, so no test depends on a real network.
vi.mock('@/core/connectivity/connectivity', () => ({ probeConnectivity: async () => navigator.onLine }))

let backend: Backend
let shop: Shop
const device = newDevice()
const random = randomFrom(1)
for (const method of ['warn', 'info'] as const) vi.spyOn(console, method).mockImplementation(() => {})

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
// The new shop brings its own branch, so queries by branch don't see rows of earlier tests.
// Clearing localStorage also forgets who signed in last, which the staff test relies on.
beforeEach(async () => {
  localStorage.clear()
  forgetTerminalRefusal()
  device.onLine = true
  await offlineStorage.clear(STORES.PENDING_SALES)
  shop = await openShop(backend)
  await signedInTill(backend, shop.tenant)
})

/**
 * Only for a sale that is known to be in the store; the exclamation mark hides that a missing one
 * comes back undefined.
 */
const queued = async (id: string) => (await offlineStorage.get<QueuedSale>(STORES.PENDING_SALES, id))!
/**
 * Writes straight to the store, past queueOfflineSale, to make states that queueing wouldn't
 * produce. The merge is shallow: a changed sale or receipt replaces the whole old one.
 */
const change = async (id: string, changes: object) =>
  offlineStorage.set(STORES.PENDING_SALES, { ...(await queued(id)), ...changes })
/**
 * The query has to use $1, which is the branch of the current shop.
 */
const rows = async (text: string) =>
  (await backend.context.db.query<Record<string, unknown>>(text, [shop.tenant.branchId])).rows

describe('a queued sale', () => {
  it('is known by its content when it has no id, whatever the order of its members', async () => {
    const { client_sale_id, sale, ...others } = ringUp(shop, random)
    // An empty id counts as none, so the id is made from a hash of the content. The second call
    // passes the same fields in another order and must get the same id, so it overwrites the first
    // record and the total stays 1.
    const first = await queueOfflineSale({ client_sale_id, sale: { ...sale, client_sale_id: '' }, ...others })
    const again = await queueOfflineSale({ ...others, sale: { ...sale, client_sale_id: '' }, client_sale_id })
    expect(first.id).toMatch(/^offline_[0-9a-f]{32}$/)
    expect(again.id).toBe(first.id)
    expect(await getOfflineSyncSummary()).toMatchObject({ queued: 1, total: 1 })
  })

  it('that the backend can never take is put aside at once, and holds up none of the others', async () => {
    const good = [ringUp(shop, random), ringUp(shop, random)]
    const unreadable = ringUp(shop, random)
    const empty = ringUp(shop, random)
    for (const record of [unreadable, empty, ...good]) await queueOfflineSale(record)
    // Both are spoilt after they were queued. The one without items is refused on the device,
    // before anything is sent.
    await change(unreadable.client_sale_id, { pos_payments: [{ id: 'no uuid' }] })
    await change(empty.client_sale_id, { sale_items: [] })
    expect(await syncOfflineSales()).toEqual({ synced: 2, failed: 0, needsReview: 2 })
    expect(await getOfflineSyncSummary()).toMatchObject({ needsReview: 2, total: 2 })
    // All three counts are 0, because the two that were put aside are not tried again and the good
    // ones are gone.
    expect(await syncOfflineSales()).toEqual({ synced: 0, failed: 0, needsReview: 0 })
  })

  it('waits for somebody to sign in, and is sent by itself then', async () => {
    const record = ringUp(shop, random)
    // With no user on the sale and nobody remembered for the branch, preparing it throws an
    // ordinary error. That uses up attempts one by one, where an unsendable sale is put aside at
    // the first.
    await queueOfflineSale({ ...record, sale: { ...record.sale, user_id: null } })
    for (let attempt = 0; attempt < 5; attempt++) await syncOfflineSales()
    expect(await queued(record.client_sale_id)).toMatchObject({
      status: 'needs_review',
      last_error: 'Staff PIN required before syncing sale',
    })
    const staff = JSON.stringify({ id: shop.tenant.people.cashier.id })
    // Stands for a sign-in at this branch. The sale goes out with the next sync although it was
    // already marked for review, and nobody has to repair it.
    localStorage.setItem(`tillora.lastStaff.${shop.tenant.branchId}`, staff)
    expect(await syncOfflineSales()).toMatchObject({ synced: 1 })
    await expectAllArrived(backend, shop)
  })

  it('made by a device that lost its trust arrives once it has it back', async () => {
    await queueOfflineSale(ringUp(shop, random))
    const { deviceId } = JSON.parse(localStorage.getItem('terminal_device_trust')!)
    // Swaps the device id in the trust row: an empty string takes the trust away, any other text
    // gives it back.
    const trusts = (is: string) =>
      backend.context.db.query('update terminal_trusted_devices set device_id = $1 where device_id = $2', [
        is ? deviceId : 'gone',
        is ? 'gone' : deviceId,
      ])
    await trusts('')
    // More attempts than the five that put a sale without staff under review, and yet it must
    // still go out by itself afterwards. Runs in which all was refused must not be noted as a
    // success either.
    for (let attempt = 0; attempt < 6; attempt++) await syncOfflineSales()
    expect(localStorage.getItem('tillora.sync.lastSuccessAt')).toBeNull()
    await trusts('again')
    expect(await syncOfflineSales()).toMatchObject({ synced: 1 })
    await expectAllArrived(backend, shop)
  })

  it('arrives after its device has become the till of another company, or its terminal moved', async () => {
    // Kept because shop is replaced below, and the sale has to be looked for at the company where
    // it was made.
    const first = shop
    await queueOfflineSale(ringUp(first, random))
    const { deviceId } = JSON.parse(localStorage.getItem('terminal_device_trust')!)
    shop = await openShop(backend)
    const { id: customerId, branchId, terminalId } = shop.tenant
    signInTerminal({ customerId, branchId, terminalId, deviceId })
    await backend.context.db.query(
      'insert into terminal_trusted_devices (terminal_id, branch_id, device_id) values ($1, $2, $3)',
      [terminalId, branchId, deviceId],
    )
    expect(await syncOfflineSales()).toMatchObject({ synced: 1 })
    await expectAllArrived(backend, first)

    // Queued before the terminal moves, so the sale names a branch to which its terminal no longer
    // belongs.
    await queueOfflineSale(ringUp(shop, random))
    const { rows: moved } = await backend.context.db.query<{ branch_id: string }>(
      `with branch as (insert into branches (customer_id, name, code) values ($1, 'New', 'NEW') returning id)
       update terminals set branch_id = branch.id from branch where terminals.id = $2 returning branch_id`,
      [customerId, terminalId],
    )
    signInTerminal({ customerId, branchId: moved[0]!.branch_id, terminalId, deviceId })
    await syncOfflineSales()
    // The refusal of the old branch's sale says nothing about the terminal as it is now.
    expect(getTerminalAuth({ branchId: moved[0]!.branch_id })).not.toBeNull()
    // The terminal alone couldn't deliver the old branch's sale; with a manager signed in, the
    // next run does.
    till.client = await clientFor(backend, shop.tenant.people.branch_manager)
    expect(await syncOfflineSales()).toMatchObject({ synced: 1 })
    await expectAllArrived(backend, shop)
  })

  it('keeps the mark of its printed receipt while an attempt fails', async () => {
    const record = ringUp(shop, random)
    await queueOfflineSale({ ...record, sale: { ...record.sale, user_id: null } })
    const printed = { printed: true, printed_at: '2027-01-01T08:00:00Z' }
    // Set after queueing, as printing would do it. Noting the failed attempt must add to the
    // stored record and leave this field alone.
    await change(record.client_sale_id, { receipt: printed })
    await syncOfflineSales()
    expect(await queued(record.client_sale_id)).toMatchObject({ attempts: 1, receipt: printed })
  })

  // The page of a network that wants to be signed in to, or of a gateway, has taken nothing.
  it.each(['<html>Sign in to the guest network</html>', '', {}, null])(
    'stays, with everything else that waits, when something else answers than the backend: %j',
    async (data) => {
      await queueOfflineSale(ringUp(shop, random))
      await holdOrderLocal({
        branch_id: shop.tenant.branchId,
        terminal_id: shop.tenant.terminalId,
        customer_name: 'Thandi',
        order_type: 'takeaway',
        table_id: null,
        cart_data: [],
        held_by: null,
      })
      const { client } = till
      // The call reports no error, so only the shape of the data can tell that the backend didn't
      // answer. Taking it for a success would delete the sale and the parked order.
      till.client = { ...(client as object), functions: { invoke: async () => ({ data, error: null }) } }
      await drainAll()
      expect(await getOfflineSyncSummary()).toMatchObject({ total: 2, needsReview: 0 })
      till.client = client
      await drainAll()
      expect(await getOfflineSyncSummary()).toMatchObject({ total: 0 })
      await expectAllArrived(backend, shop)
    },
  )

  it('keeps the number on its slip, which it gets while an attempt is under way', async () => {
    const record = ringUp(shop, random)
    await queueOfflineSale({ ...record, sale: { ...record.sale, order_number: null } })
    const { client } = till
    const invoke = async () => {
      // Queues the same sale again in the middle of its own upload, now with a number. The id is
      // the same, so this replaces the stored record; writing back the copy that the attempt began
      // with would lose the number.
      await queueOfflineSale({ ...record, sale: { ...record.sale, order_number: 'CPT-OFF007' } })
      return { data: null, error: new TypeError('fetch failed') }
    }
    till.client = { ...(client as object), functions: { invoke } }
    await syncOfflineSales()
    till.client = client
    expect(await syncOfflineSales()).toMatchObject({ synced: 1 })
    expect(await rows('select notes from sales where branch_id = $1')).toEqual([
      { notes: expect.stringContaining('CPT-OFF007') },
    ])
  })

  it('is repaired one by one, and forgotten when the backend had it all the time', async () => {
    const [stuck, ghost] = [ringUp(shop, random), ringUp(shop, random)]
    await queueOfflineSale(ghost)
    await syncOfflineSales()
    // The backend already has this sale, so the second copy on the device is a leftover that only
    // has to be cleared.
    await queueOfflineSale(ghost)
    await queueOfflineSale(stuck)
    // Both may have been queued in the same millisecond.
    await change(ghost.client_sale_id, { created_at: new Date(Date.now() - 60_000).toISOString() })
    const broken = { ...(await queued(stuck.client_sale_id)).sale, hdc_session_id: 'hdc_local' }
    await change(stuck.client_sale_id, { sale: broken, status: 'needs_review', attempts: 5, last_error: 'x' })
    expect((await listPendingItems()).map(({ kind, status }) => [kind, status])).toEqual([
      ['sale', 'queued'],
      ['sale', 'needs_review'],
    ])
    // Only somebody signed in may look the sale up.
    till.client = await clientFor(backend, shop.tenant.people.branch_manager)
    // Of the two inspected, the ghost is found at the backend and dropped, while the stuck one
    // stays. That is why repairing the ghost next gives not_found, and repairing the other sends
    // it despite its five attempts.
    expect(await reconcileGhostQueueItems()).toMatchObject({ inspected: 2, cleared: 1, stillPending: 1 })
    expect(await repairSinglePendingItem(ghost.client_sale_id)).toBe('not_found')
    expect(await repairSinglePendingItem(stuck.client_sale_id)).toBe('pushed')
    await expectAllArrived(backend, shop)
  })
})

describe('an order parked offline', () => {
  const park = () => {
    const { branchId: branch_id, terminalId: terminal_id, people } = shop.tenant
    const order = {
      customer_name: 'Thandi',
      order_type: 'takeaway',
      table_id: null,
      held_by: people.cashier.id,
    }
    return holdOrderLocal({ ...order, branch_id, terminal_id, cart_data: [{ name: 'Cola' }] })
  }
  const stored = () => rows('select customer_name, cart_data from held_orders where branch_id = $1')

  it('is there once, however often it is sent', async () => {
    const order = await park()
    expect(await drainAll()).toMatchObject({ heldOrders: { synced: 1 } })
    // Puts the uploaded order back, as if the device had never learned that it arrived. The second
    // upload counts as synced too, but must not add a row.
    await offlineStorage.set(STORES.PENDING_SALES, order)
    expect(await drainAll()).toMatchObject({ heldOrders: { synced: 1 } })
    expect(await stored()).toEqual([{ customer_name: 'Thandi', cart_data: [{ name: 'Cola' }] }])
    expect(await listLocalHeldOrders(shop.tenant.branchId)).toEqual([])
    expect((await getOfflineSyncSummary()).total).toBe(0)
  })

  it('belongs to all tills once it is uploaded, also for one that still shows its own list', async () => {
    const order: LocalHeldOrder = await park()
    await drainAll()
    // Null tells the till that this device no longer has the order to hand out. The drain after it
    // must neither remove the uploaded row nor add another.
    expect(await markLocalHeldRecalled(order.id)).toBeNull()
    await drainAll()
    expect(await stored()).toHaveLength(1)
    expect(await offlineStorage.getAll(STORES.PENDING_SALES)).toEqual([])
  })
})
