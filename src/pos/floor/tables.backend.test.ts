/*
 * Runs reading, seating, moving, transferring and closing of tables against a started test
 * backend, often with two tills at the same tables. Results are checked on both sides: what a till
 * has on its screen, and what the backend then holds. Backend, tenant and device are shared by the
 * whole file, so the tests have to run one after the other; the setup before each puts the device
 * online again and clears what the last one left on it.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { replaceCatalogExtras } from '@/device/storedExtras'
import { drainAll } from '@/terminal/queue/drainAll'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { type Backend, startTestBackend, type Tenant } from '../../../backend/testing'
import { loadTable } from '../open-orders/loadOrder'
import { saveOrderAsTab } from '../open-orders/saveOrder'
import { chooseOrderType } from '../till/selling/saleOperations'
import { tillOf } from '../till/testTill'
import type { Till } from '../till/till'
import { type FloorTable, floorsToShow, readFloor, tablesOn } from './floor'
import { closeTable, moveTable, seatTable, transferOrder } from './tableActions'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
// Answers from the same flag that readFloor looks at, so device.onLine is the one switch for the
// line.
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
  // No status and no floor plan are given: the tests count on both tables starting as available
  // and standing on no floor.
  await backend.context.db.query(
    `insert into pos_tables (branch_id, table_number) values ($1, '5'), ($1, '6')`,
    [tenant.branchId],
  )
})

/**
 * Each call gives a till with a cart of its own, so two calls in a test stand for two terminals of
 * one branch. The role decides who is the active waiter.
 */
function opened(role: 'cashier' | 'branch_manager' = 'cashier'): Till {
  const till = tillOf(tenant)
  till.change('staff', { activeWaiter: { id: tenant.people[role].id, full_name: role } })
  return till
}
const ringUp = (on: Till, name: string) => on.cart.addToCart({ productId: `quote-${name}`, name, price: 30 })
const onScreen = (on: Till) => on.cart.readCart().lines.map(({ name }) => name)
/**
 * The tests take the tables apart by position: 5 comes first, then 6.
 */
const floor = async () => (await readFloor(tenant.branchId)).tables as [FloorTable, FloorTable]
const statuses = async () => (await floor()).map(({ status }) => status)
/**
 * Only unpaid orders are listed, so an order that was voided drops out.
 */
const orders = async () =>
  (
    await backend.context.db.query(
      `select table_number as table, waiter_id as waiter, total_amount as total from sales
       where branch_id = $1 and payment_status = 'pending' order by created_at`,
      [tenant.branchId],
    )
  ).rows

it('seats guests only at a table that is still free', async () => {
  const [first, second] = [opened(), opened()]
  const [five] = await floor()
  ringUp(second, 'Cola')
  expect(await seatTable(first, five, 3)).toBe(true)
  expect(first.read().sale).toMatchObject({ orderType: 'dine-in', selectedTable: { table_number: '5' } })
  // The row was read before the first till seated its guests, so this call still sends the status
  // 'available' and is turned down. The second till must keep its cart and get no table.
  expect(await seatTable(second, five, 2)).toBe(false)
  expect([onScreen(second), second.read().sale.selectedTable]).toEqual([['Cola'], null])
  expect(await floor()).toMatchObject([{ status: 'seated', guest_count: 3, waiter_name: 'Test cashier' }, {}])
})

it('brings to the table what was rung up before it was chosen', async () => {
  const [waiter, other] = [opened(), opened()]
  const [five, six] = await floor()
  ringUp(waiter, 'Burger')
  chooseOrderType(waiter, 'dine-in')
  expect(await seatTable(waiter, five, 2)).toBe(true)
  expect(onScreen(waiter)).toEqual(['Burger'])
  await saveOrderAsTab(waiter)

  ringUp(other, 'Cola')
  chooseOrderType(other, 'dine-in')
  expect(await loadTable(other, five)).toBe(true)
  expect(onScreen(other)).toEqual(['Burger', 'Cola'])
  await saveOrderAsTab(other)
  // One row with 30 + 30 = 60: the Cola joined the order that was saved at the table and didn't
  // open a second one.
  expect(await orders()).toMatchObject([{ table: '5', total: 60 }])

  // What somebody takes away isn't for the next table.
  ringUp(other, 'Bread')
  chooseOrderType(other, 'takeaway')
  await loadTable(other, six)
  expect(onScreen(other)).toEqual([])
})

it('hands an order over whole, and follows it from table to table', async () => {
  const [first, second] = [opened(), opened()]
  const [five, six] = await floor()
  const other = tenant.people.customer_admin.id
  await seatTable(first, five, 2)
  // Not saved yet: whoever takes the table over has to find it all the same.
  ringUp(first, 'Burger')
  expect(await transferOrder(first, six, other)).toBe(true)
  // The total of 30 shows that the Burger was saved before the move.
  expect(await orders()).toEqual([{ table: '6', waiter: other, total: 30 }])
  expect(await floor()).toMatchObject([{ status: 'available' }, { status: 'occupied', guest_count: 2 }])

  // Read again because moveTable sends the status of the row it is given, and the earlier row of
  // table 6 still says 'available'.
  const [, taken] = await floor()
  expect(await moveTable(second, taken, five)).toBe(true)
  // The first till still shows it at the table before.
  ringUp(first, 'Cola')
  expect(await saveOrderAsTab(first)).toBe(true)
  await loadTable(second, five)
  expect(onScreen(second)).toEqual(['Burger', 'Cola'])
  // The late save went to table 5, where the order now is, and didn't occupy table 6 again.
  expect(await statuses()).toEqual(['occupied', 'available'])
})

it('voids what a table has ordered only by the word of somebody who may', async () => {
  const [waiter, manager] = [opened(), opened('branch_manager')]
  await seatTable(manager, (await floor())[0], 2)
  ringUp(manager, 'Burger')
  await saveOrderAsTab(manager)
  const [five] = await floor()
  await loadTable(manager, five)
  // Not awaited here: closeTable waits for the answer to the override dialog, which the test
  // itself gives two lines on. Awaiting it now would never end.
  const closing = closeTable(waiter, five, true)
  await vi.waitFor(() => expect(waiter.read().dialogs.managerOverride).toBeDefined())
  waiter.close('managerOverride')
  expect(await closing).toBe(false)
  // Ordered since the waiter looked, it counts all the same.
  expect(await closeTable(waiter, five, false)).toBe(false)
  expect(await statuses()).toEqual(['ordered', 'available'])

  // The manager holds the right himself, so no dialog has to be answered.
  expect(await closeTable(manager, five, true)).toBe(true)
  // His screen showed this very table, so closing it has to clear the cart and the selection as
  // well.
  expect([onScreen(manager), manager.read().sale.selectedTable]).toEqual([[], null])
  expect([await orders(), await statuses()]).toEqual([[], ['available', 'available']])
})

it('takes orders at tables without a line, and none of a takeaway’s goods', async () => {
  const till = opened()
  // readFloor falls back to the tables stored on the device when there is no line, and nothing has
  // put a floor into the query cache here.
  await replaceCatalogExtras('pos_tables', tenant.branchId, (await floor()) as never)
  device.onLine = false
  const { tables, isOld } = await readFloor(tenant.branchId)
  expect([tables.length, isOld]).toEqual([2, true])
  const five = tables.find(({ table_number }) => table_number === '5')!
  expect(await seatTable(till, five, 2)).toBe(true)
  ringUp(till, 'Burger')
  expect(await saveOrderAsTab(till)).toBe(true)
  // The stored row still says 'available'. 'ordered' comes from the order waiting on this till,
  // which readFloor lays over it.
  expect(await statuses()).toEqual(['ordered', 'available'])
  ringUp(till, 'Cola')
  chooseOrderType(till, 'takeaway')
  // It has no table on which this till would find it again.
  expect(await saveOrderAsTab(till)).toBe(false)

  device.onLine = true
  await drainAll()
  expect(await saveOrderAsTab(till)).toBe(true)
  // The Burger went up with the queue and the Cola was saved online afterwards, as two orders: the
  // takeaway mustn't land at table 5.
  expect(await orders()).toMatchObject([
    { table: '5', total: 30 },
    { table: null, total: 30 },
  ])
  expect(await statuses()).toEqual(['ordered', 'available'])
})

it('still finds guests when a floor is drawn on which their table doesn’t stand', async () => {
  await seatTable(opened(), (await floor())[0], 2)
  const shown = async () => {
    const now = await readFloor(tenant.branchId)
    return floorsToShow(now).map(({ id, name }) => [
      name,
      tablesOn(now, id).map(({ table_number }) => table_number),
    ])
  }
  // As long as no floor is drawn, the extra entry for tables without one isn't added either,
  // though table 5 is in use.
  expect(await shown()).toEqual([])
  await backend.context.db.query(`insert into floor_plans (branch_id, name) values ($1, 'Ground')`, [
    tenant.branchId,
  ])
  // Neither table stands on the new floor. Table 6 is free and without orders, so only table 5 is
  // listed under the extra entry.
  expect(await shown()).toEqual([
    ['Ground', []],
    ['On no floor', ['5']],
  ])
})

it('shows its tables again as soon as the device is trusted anew', async () => {
  const revoke = (at: string | null) =>
    backend.context.db.query('update terminal_trusted_devices set revoked_at = $2 where terminal_id = $1', [
      tenant.terminalId,
      at,
    ])
  await revoke('now')
  // A refusal isn't a lost line: readFloor has to pass it on and not answer with stored tables.
  await expect(readFloor(tenant.branchId)).rejects.toThrow('not trusted')
  await revoke(null)
  // Nobody starts a till anew for that.
  expect(await floor()).toHaveLength(2)
})
