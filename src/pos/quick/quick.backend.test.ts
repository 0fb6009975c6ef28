/*
 * Drives the cash drawer, the two reports and the proforma bill from a till that talks to a
 * started test backend, while drawer and printer are mocks. One tenant is signed in for the whole
 * run, and opened() gives a test a till with the cashier as active waiter. Audit rows and the
 * people at the till live in the shared database, so the tests query and set them there directly.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { openCashDrawer } from '@/printing/drawer/openCashDrawer'
import { downloadReceiptAsText, printReceipt } from '@/printing/receipts/printReceipt'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { type Backend, startTestBackend, type Tenant } from '../../../backend/testing'
import { mayReadTakings, openSalesReports, openShiftReport } from '../reports/openReports'
import { tillOf } from '../till/testTill'
import { requestDrawerOpen } from './cashDrawer'
import { printProformaBill } from './proformaBill'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
vi.mock('@/core/connectivity/patience', () => import('@/testing/patientCashier'))
// The mock returns undefined unless told otherwise, which openDrawer takes for an opened drawer.
vi.mock('@/printing/drawer/openCashDrawer', () => ({ openCashDrawer: vi.fn() }))
vi.mock('@/printing/receipts/printReceipt', () => ({ printReceipt: vi.fn(), downloadReceiptAsText: vi.fn() }))

let backend: Backend
let tenant: Tenant
newDevice()
for (const method of ['warn', 'info'] as const) vi.spyOn(console, method).mockImplementation(() => {})

beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await signedInTill(backend)
})
afterAll(() => backend.close())

const opened = () => {
  const pos = tillOf(tenant, {
    receiptTemplate: { business_name: 'Corner Shop', business_phone: '012 345 6789' } as never,
  })
  pos.change('staff', { activeWaiter: { id: tenant.people.cashier.id, full_name: 'Cashier' } })
  return pos
}

/** On a busy machine an answer takes its time. */
const PATIENCE = { timeout: 10_000 }

it('opens the drawer for a cashier with a manager’s PIN alone, and writes down whose', async () => {
  const manager = tenant.people.branch_manager
  const pos = opened()
  // Reads this tenant's log in the order it was written. The action isn't filtered, so an
  // unexpected row of another kind would fail the comparison as well.
  const audited = async () =>
    (
      await backend.context.db.query(
        `select action_type as action, new_data ->> 'override_method' as method, new_data ->> 'authorized_by_id' as by
         from audit_logs where customer_id = $1 order by created_at`,
        [tenant.id],
      )
    ).rows
  // The request stays pending while the PIN dialog is open. It is therefore started without await,
  // the dialog is waited for and closed with the answer, and then the request is awaited.
  const ask = async (answer?: object) => {
    const asking = requestDrawerOpen(pos, 'pos_payment_bar_more')
    await vi.waitFor(() => expect(pos.read().dialogs.managerOverride).toBeDefined(), PATIENCE)
    pos.close('managerOverride', answer as never)
    await asking
  }
  await ask()
  expect(openCashDrawer).not.toHaveBeenCalled()

  const approver = { userId: manager.id, fullName: manager.fullName, level: 'Branch Manager' }
  // The first approved try fails at the drawer, and openDrawer returns before it writes to the
  // log. The second goes through, so two approvals leave one row.
  vi.mocked(openCashDrawer).mockRejectedValueOnce(new Error('No printer'))
  await ask(approver)
  await ask(approver)
  const opening = { action: 'till_opened', method: 'manager_pin', by: manager.id }
  // The opening is logged without being awaited, so the row may arrive after the request has
  // ended.
  await vi.waitFor(async () => expect(await audited()).toEqual([opening]), PATIENCE)
})

it('shows what the branch takes to who holds the right alone, and to nobody at a locked till', async () => {
  const pos = opened()
  const { cashier, branch_manager: manager } = tenant.people
  for (const [open, dialog] of [
    [openSalesReports, 'salesReports'],
    [openShiftReport, 'shiftReport'],
  ] as const) {
    // Waits for either the PIN dialog or the report, then closes the one that came so that the
    // opening call can end. True means the report was shown without a PIN.
    const read = async () => {
      const opening = open(pos)
      await vi.waitFor(() => {
        const { managerOverride, [dialog]: report } = pos.read().dialogs
        expect(managerOverride ?? report).toBeDefined()
      }, PATIENCE)
      const isShown = pos.read().dialogs[dialog] !== undefined
      pos.close(isShown ? dialog : 'managerOverride')
      await opening
      return isShown
    }
    // Puts a person at the till on both sides, in the till's own state and in the backend's table.
    // The old row goes first, so nobody from the step before still stands there; null leaves the
    // till empty.
    const standing = async (person: typeof cashier | null, launcherOverlayOpen = false) => {
      pos.change('staff', {
        activeWaiter: person && { id: person.id, full_name: person.fullName },
        launcherOverlayOpen,
      })
      await backend.context.db.query('delete from internal.people_at_tills where terminal_id = $1', [
        tenant.terminalId,
      ])
      if (!person) return
      await backend.context.db.query(
        'insert into internal.people_at_tills (terminal_id, user_id) values ($1, $2)',
        [tenant.terminalId, person.id],
      )
    }
    await standing(cashier)
    expect(await read()).toBe(false)
    expect(await mayReadTakings(pos)).toBe(false)
    await standing(null)
    expect(await read()).toBe(false)
    await standing(manager)
    expect(await read()).toBe(true)
    expect(await mayReadTakings(pos)).toBe(true)
    // The same manager, but with the launcher overlay open: the right doesn't count while the till
    // is locked.
    await standing(manager, true)
    expect(await read()).toBe(false)
  }
})

it('gives the bill as a file when no printer takes it', async () => {
  const pos = opened()
  pos.cart.addToCart({ productId: 'quote-1', name: 'Steak', price: 115, quantity: 2 })
  pos.change('sale', { selectedTable: { table_number: '7' } })
  vi.mocked(printReceipt).mockRejectedValueOnce(new Error('No printer'))
  await printProformaBill(pos)
  // Two steaks at 115 make 230, and the VAT of 30 lies within that sum: 200 net and 30 tax.
  expect(downloadReceiptAsText).toHaveBeenCalledWith(
    expect.objectContaining({
      isProforma: true,
      receiptNumber: expect.stringMatching(/^PRO-[0-9A-Z]+$/),
      tableNumber: '7',
      total: 230,
      vatAmount: 30,
      items: [expect.objectContaining({ name: 'Steak', quantity: 2, subtotal: 230 })],
    }),
  )
})
