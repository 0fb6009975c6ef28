/*
 * Takes pay-outs from the form through saving, correcting and voiding against a running test
 * backend. Most tests compare two sums: what the backend has booked and what the till expects of
 * its own drawer. These may differ while something waits on the device, until `drainAll` sends it.
 * Each test starts with empty stores, a fresh sign-in and an open shift, then cuts the line with
 * `device.onLine` or loses answers with `withoutAnswer`.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { sastDateString } from '@/shared/tradingDay'
import { computeExpectedTendersForCashUpWindow } from '@/terminal/cashup/expectedTenders'
import { voidDrawerPayout } from '@/terminal/cashup/offlineDrawerPayouts'
import { drainAll } from '@/terminal/queue/drainAll'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { till as line } from '@/testing/tillClient'
import { type Backend, type Client, startTestBackend, type Tenant } from '../../../backend/testing'
import { tillOf } from '../till/testTill'
import type { Till } from '../till/till'
import {
  emptyForm,
  formOf,
  isCounted,
  type PayoutForm,
  payoutDay,
  problemOf,
  readPayoutAccounts,
  readPayouts,
  savePayout,
} from './payouts'

// Vitest lifts these mocks above the imports, so the modules under test load with the test client
// from the start.
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
vi.mock('@/core/connectivity/patience', () => import('@/testing/patientCashier'))
vi.mock('@/core/connectivity/connectivity', () => ({ probeConnectivity: async () => navigator.onLine }))

let backend: Backend
let tenant: Tenant
let till: Till
const device = newDevice()
vi.spyOn(console, 'warn').mockImplementation(() => {})

beforeAll(async () => {
  backend = await startTestBackend()
  // Only now: the embedded database would take itself to be in a browser.
  vi.stubGlobal('location', { origin: 'http://till', href: 'http://till/', hostname: 'till' })
})
afterAll(() => backend.close())
// The stores are emptied before signing in, so that anything the sign-in keeps in them survives.
// The shift comes last because `openShift` writes to the new `till`.
beforeEach(async () => {
  localStorage.clear()
  device.onLine = true
  await Promise.all(Object.values(STORES).map((store) => offlineStorage.clear(store)))
  tenant = await signedInTill(backend)
  till = tillOf(tenant)
  // A minute back, so that pay-outs made in the test fall after the opening and inside the window
  // that is counted.
  openShift(new Date(Date.now() - 60_000))
})

const openShift = (openedAt: Date) =>
  till.change('shift', { cashSessionId: randomUUID(), openedAt: openedAt.toISOString() })

/**
 * Gives the first column of the first row. A statement without a row makes it throw, which is why
 * the inserts and the update end in `returning`.
 */
const value = async (text: string, ...params: unknown[]) =>
  Object.values((await backend.context.db.query<Record<string, unknown>>(text, params)).rows[0]!)[0]

/** What the backend has of this till, and what its own drawer is counted by. */
async function paidOut() {
  const booked = await value(
    'select coalesce(sum(amount), 0)::float from drawer_payouts where branch_id = $1',
    tenant.branchId,
  )
  const { drawerPayoutsTotal } = await computeExpectedTendersForCashUpWindow(tenant.branchId, {
    windowStartIso: till.read().shift.openedAt!,
    terminalId: tenant.terminalId,
  })
  // The backend comes first, the drawer second: [130, 150] means that the till already counts a
  // correction the backend has yet to get.
  return [booked, drawerPayoutsTotal]
}

/**
 * Newest first, so `const [last] = await list()` takes the pay-out saved last. While online it
 * also refreshes what the device holds.
 */
const list = () => readPayouts(tenant.branchId, tenant.terminalId, payoutDay(till))
/**
 * A cash drop needs no account or supplier, so an amount and the reason given here make it
 * complete. `more` can turn it into another kind.
 */
const drop = (amount: string, more: Partial<PayoutForm> = {}): PayoutForm => ({
  ...emptyForm('banking'),
  amount,
  reason: 'To the safe',
  ...more,
})

/** What is asked meanwhile reaches the backend, and no answer comes back. */
async function withoutAnswer<Result>(act: () => Promise<Result>): Promise<Result> {
  // The real request is awaited before the error is returned, so the backend has done its work by
  // the time the till sees a failure. `Object.create` leaves the rest of the client reachable, and
  // `finally` puts the original back even when `act` rejects.
  const client = line.client as Client
  const invoke = async (...request: Parameters<Client['functions']['invoke']>) => {
    await client.functions.invoke(...request)
    return { data: null, error: new TypeError('Failed to fetch') }
  }
  line.client = Object.create(client, { functions: { value: { invoke } } })
  return act().finally(() => {
    line.client = client
  })
}

async function newSupplier() {
  const book = await value(
    `insert into accounting_books (customer_id, name) values ($1, 'Books') returning id`,
    tenant.id,
  )
  const supplier = await value(
    `insert into fin_suppliers (book_id, name) values ($1, 'Joe''s Veg') returning id`,
    book,
  )
  // An open invoice of 300 gives the supplier payments something to land on, and `paid` reads
  // afresh how much of it is settled.
  await value(
    `insert into purchase_invoices (book_id, supplier_id, invoice_number, total_cost) values ($1, $2, 'I1', 300) returning id`,
    book,
    supplier,
  )
  const paid = () =>
    value('select amount_paid::float from purchase_invoices where supplier_id = $1', supplier)
  return { id: supplier as string, paid }
}

it('leaves the drawer as it was after R500 whose answer was lost are voided', async () => {
  expect((await withoutAnswer(() => savePayout(till, drop('500')))).isBooked).toBe(false)
  // The till does not know that the R500 arrived, yet both sides count it once.
  expect(await paidOut()).toEqual([500, 500])
  const [unheard] = await list()
  expect(unheard).toMatchObject({ amount: 500, reason: 'To the safe' })
  await voidDrawerPayout(tenant.branchId, unheard!)
  await drainAll()
  expect(await list()).toEqual([])
  expect(await paidOut()).toEqual([0, 0])

  device.onLine = false
  await savePayout(till, drop('70'))
  const [waiting] = await list()
  // The void gets no answer and rejects, so the R70 that never reached the backend stays in the
  // drawer's count.
  await expect(withoutAnswer(() => voidDrawerPayout(tenant.branchId, waiting!))).rejects.toThrow()
  expect(await paidOut()).toEqual([0, 70])
})

it('corrects a pay-out in one step, with a line, without an answer and without a line', async () => {
  const supplier = await newSupplier()
  const veg = { kind: 'supplier', supplierId: supplier.id } as const
  await savePayout(till, drop('200', veg))
  // Takes the newest pay-out, fills a form from it, changes the amount alone and saves it in place
  // of the old one.
  const correct = async (amount: string) => {
    const [wrong] = await list()
    return savePayout(till, { ...formOf(wrong!), amount }, wrong)
  }
  await correct('120')
  // 120 and not 320: the first 200 is taken back in the drawer, at the backend and on the
  // supplier's invoice.
  expect([await paidOut(), await supplier.paid()]).toEqual([[120, 120], 120])
  await withoutAnswer(() => correct('130'))
  expect(await paidOut()).toEqual([130, 130])

  device.onLine = false
  await correct('140')
  await correct('150')
  // Without a line the backend stays at 130, while the drawer has moved through 140 to 150.
  expect(await paidOut()).toEqual([130, 150])
  // One that corrects another still has to take that back after it was voided itself.
  device.onLine = true
  const [last] = await list()
  await voidDrawerPayout(tenant.branchId, last!)
  await drainAll()
  // Voiding the unsent 150 is not enough. The 130 it was to replace has to go too, or the backend
  // would still show it as paid.
  expect([await paidOut(), await supplier.paid()]).toEqual([[0, 0], 0])
})

it('keeps the old pay-out where the backend refuses its correction', async () => {
  await savePayout(till, drop('200'))
  const [wrong] = await list()
  // The session now names a branch the backend does not know, so it refuses the correction. `list`
  // and `paidOut` keep using the tenant's own branch.
  till.change('place', { session: { ...till.read().place.session!, branch_id: randomUUID() } })
  await expect(savePayout(till, drop('120'), wrong)).rejects.toThrow()
  expect(await paidOut()).toEqual([200, 200])
  // Nothing waits to be sent, so the refused correction is not tried again later.
  expect(await offlineStorage.getAll(STORES.PENDING_SALES)).toEqual([])
})

it('books cash that leaves after midnight on the day of its shift, and leaves alone what was counted', async () => {
  const yesterday = new Date(Date.now() - 24 * 60 * 60_000)
  openShift(yesterday)
  await savePayout(till, drop('50'))
  expect(await list()).toMatchObject([{ trading_date: sastDateString(yesterday) }])
  const [payout] = await list()
  expect(isCounted(till, payout!)).toBe(false)
  // A shift that opens a second from now makes the pay-out older than the opening, which is what
  // `isCounted` goes by.
  openShift(new Date(Date.now() + 1000))
  expect(isCounted(till, payout!)).toBe(true)
})

it('offers a till what cash can pay for, also once the line is gone', async () => {
  const supplier = await newSupplier()
  await value(
    `insert into petty_cash_accounts (book_id, name) select id, 'Kitchen' from accounting_books where customer_id = $1 returning id`,
    tenant.id,
  )
  await value(
    `update branches set book_id = book.id from accounting_books as book
     where branches.id = $1 and book.customer_id = branches.customer_id returning book_id`,
    tenant.branchId,
  )
  // This first read also stores the accounts on the device. The read without an answer below falls
  // back on that copy and has to give the same.
  const accounts = await readPayoutAccounts(tenant.branchId)
  expect(accounts).toMatchObject({
    suppliers: [{ id: supplier.id, name: "Joe's Veg" }],
    pettyCash: [{ name: 'Kitchen', current_balance: 0 }],
  })
  expect(await withoutAnswer(() => readPayoutAccounts(tenant.branchId))).toEqual(accounts)
})

it('says what a pay-out lacks', () => {
  // Each entry spoils one thing in a valid drop of 10, so each message has a single cause. The
  // empty one changes nothing and gives null.
  const problems = [
    { amount: '0' },
    { reason: ' ' },
    { kind: 'petty' as const },
    { kind: 'supplier' as const },
    {},
  ].map((more) => problemOf(drop('10', more)))
  expect(problems).toEqual([
    'Enter an amount greater than zero',
    'A reason is required',
    'Pick a petty cash account',
    'Pick a supplier',
    null,
  ])
})
