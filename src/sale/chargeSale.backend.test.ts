/*
 * Charges sales on account against a running test backend, and wallet sales against answers made
 * up in the test. A sale goes through `chargeSale`; what can't be sent lands in the offline queue,
 * which a later sync empties. The tests steer this through shared variables for the line, the
 * signed-in client and the toasts, and `beforeEach` resets those along with the cart and local
 * storage. The device's database and the backend's rows stay from test to test, so each test opens
 * accounts of its own.
 */
import 'fake-indexeddb/auto'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import {
  type Backend,
  type Client,
  clientFor,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../backend/testing'
import { createCartStore } from './cart/cartStore'
import { type ChargeRoads, chargeSale } from './chargeSale'
import { pendingAccountCharges, syncPendingAccountCharges } from './offlineAccountCharges'
import type { SaleSnapshot } from './saleSnapshot'

let backend: Backend
let tenant: Tenant
let till: Client
let isOnline = true
const toasts: string[] = []

vi.mock('@/core/backendClient', () => ({
  // Looked up at each use: the mock is set up before `beforeEach` has signed anybody in, and every
  // test gets a new client.
  get backendClient() {
    return till
  },
}))
// On a busy machine the backend must not look like a lost line.
vi.mock('@/shared/withTimeout', async (original) => ({
  ...(await original<object>()),
  withTimeout: async (operation: unknown) => operation,
}))
vi.mock('@/ui/layers/toast', () => {
  // Errors and warnings share one list, in the order in which they were shown; only the text is
  // kept.
  const say = (text: string) => toasts.push(text)
  return { notify: { error: say, warning: say } }
})

beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
  vi.stubGlobal('navigator', {
    // A getter, so that a test can cut the line halfway through by setting `isOnline`.
    get onLine() {
      return isOnline
    },
  })
})
afterAll(() => backend.close())

const cart = createCartStore()
const chargedTender = () => cart.readCart().chargedTender

beforeEach(async () => {
  till = await clientFor(backend, tenant.people.branch_manager)
  isOnline = true
  toasts.length = 0
  cart.clearCart()
  // A new map for each test drops the charges that the last one left in the queue. A missing key
  // gives null, as in a browser.
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => void stored.set(key, text),
  })
})

/**
 * Gives the first row, so a statement passed here has to yield one; that is why the inserts and
 * updates end in `returning`.
 */
const one = async (text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Record<string, unknown>>(text, params)).rows[0]!

/**
 * The result is spread into a sale, so its keys are those of the snapshot. `patronAccount` stays
 * as it was read here, like a till's old knowledge, while `balance()` asks the database anew.
 */
async function openAccount(balance: number, credit_limit: number) {
  const patron = await one(
    `insert into patrons (customer_id, name, phone_number) values ($1, 'Lerato Mokoena', gen_random_uuid())
     returning id, name`,
    tenant.id,
  )
  const account = await one(
    `insert into patron_accounts (customer_id, patron_id, balance, credit_limit) values ($1, $2, $3, $4)
     returning id, balance, credit_limit, status`,
    tenant.id,
    patron.id,
    balance,
    credit_limit,
  )
  return {
    selectedPatron: patron,
    patronAccount: account,
    balance: async () => (await one('select balance from patron_accounts where id = $1', account.id)).balance,
  }
}

let sales = 0
/**
 * Each call makes a new sale id, and the charge id follows from it. To pay the same sale twice, a
 * test passes the same object twice.
 */
const saleOf = (total: number, to: object, clientSaleId = `pos_1_charge${++sales}`) =>
  ({
    clientSaleId,
    cart: [],
    totals: { total, tipAmount: 0 },
    session: { branch_id: tenant.branchId, terminal_id: tenant.terminalId, customer_id: tenant.id },
    ...to,
  }) as unknown as SaleSnapshot

const chargePatronAccountViaProxy: ChargeRoads['chargePatronAccountViaProxy'] = async (charge) => {
  const { data } = await till.functions.invoke('sync-terminal-data', {
    body: { action: 'charge_patron_account', ...charge },
  })
  return data
}
/**
 * The charge may or may not have been made: `unanswered` is what tells this from a refusal.
 */
const noReply = async () => ({ ok: false as const, error: 'No reply', unanswered: true })
const charge = (sale: SaleSnapshot, roads: Partial<ChargeRoads> = {}, method = 'account') =>
  chargeSale(method, sale, null, cart, {
    signedInUserId: tenant.people.cashier.id,
    chargePatronAccountViaProxy,
    chargePatronWalletViaProxy: noReply,
    ...roads,
  })

it('charges an account once for a sale that is paid twice, and up to its limit', async () => {
  const account = await openAccount(900, 1000)
  const sale = saleOf(100, account)
  await charge(sale)
  await charge(sale)
  // 900 and 100 reach the limit exactly, which is allowed; the second payment carries the same
  // charge id and adds nothing.
  expect(await account.balance()).toBe(1000)

  // The till still believes in 900: the backend knows better.
  await expect(charge(saleOf(0.01, account))).rejects.toThrow('Over credit limit (R1000.00)')
  expect(toasts).toEqual(['Failed to charge account: Over credit limit (R1000.00)'])
  // The payments that went through had left the cart held for the account. A refusal under that
  // same tender lets it go.
  expect(chargedTender()).toBeNull()
  expect(await account.balance()).toBe(1000)
})

it('holds a debtor to his limit, and has the server write down what he takes', async () => {
  const debtor = {
    selectedPatron: { id: 'debtor', source: 'fin_customer' },
    patronAccount: { id: 'fc:debtor', kind: 'debtor', balance: 200, credit_limit: 1200 },
  }
  const charged: [string, number][] = []
  const chargePatronAccountViaProxy: ChargeRoads['chargePatronAccountViaProxy'] = async (sent) => {
    charged.push([sent.accountId, sent.amount])
    return { ok: true }
  }
  // 200 owed and 1000 more make just the limit of 1200; a cent above that is refused below. The
  // amount in that message has a no-break space between its thousands.
  await charge(saleOf(1000, debtor), { chargePatronAccountViaProxy })
  await expect(charge(saleOf(1000.01, debtor))).rejects.toThrow(
    'Charge exceeds credit limit (R1\u00a0200.00)',
  )
  expect(charged).toEqual([['fc:debtor', 1000]])
  expect(pendingAccountCharges()).toEqual([])
})

it('keeps charges made offline until they stand, each once', async () => {
  const account = await openAccount(900, 1000)
  isOnline = false
  const first = saleOf(60, account)
  await charge(first)
  await charge(first)
  // Each fits alone; together they don't.
  await expect(charge(saleOf(60, account))).rejects.toThrow('Over credit limit')
  // 900 owed, 60 waiting and 40 now make 1000, so this one still fits. The refused 60 would have
  // made 1020.
  await charge(saleOf(40, account))
  expect(await account.balance()).toBe(900)

  // The first one lands, its answer is lost, and the till queues another while the rest is sent.
  isOnline = true
  // The reference is the charge id that the queue will send, so the backend can tell that this
  // charge has been made.
  await one(
    `insert into patron_account_transactions (account_id, transaction_type, amount, reference)
     values ($1, 'charge', 60, $2) returning id`,
    (account.patronAccount as { id: string }).id,
    `chg_${first.clientSaleId}`,
  )
  // The charge that already stood counts as sent too. The balance shows that it was added once:
  // 900, 60 and 40.
  expect(await syncPendingAccountCharges(chargePatronAccountViaProxy)).toEqual({ sent: 2, failed: 0 })
  expect(await account.balance()).toBe(1000)
  expect(await syncPendingAccountCharges(chargePatronAccountViaProxy)).toEqual({ sent: 0, failed: 0 })
})

it('makes a charge that a power cut took out of local storage', async () => {
  const account = await openAccount(0, 100)
  isOnline = false
  await charge(saleOf(60, account))
  // The copy is written without anybody waiting for it, so it has to be there before the list is
  // emptied.
  await vi.waitFor(async () => expect(await offlineStorage.getAll(STORES.SYNC_EVENTS)).toHaveLength(1))
  localStorage.setItem('pending_account_charges_v1', '[]')
  isOnline = true
  expect(await syncPendingAccountCharges(chargePatronAccountViaProxy)).toEqual({ sent: 1, failed: 0 })
  expect(await account.balance()).toBe(60)
  expect(await offlineStorage.getAll(STORES.SYNC_EVENTS)).toEqual([])
})

it('queues a charge that got no answer, and lists why it can not be made', async () => {
  const account = await openAccount(0, 50)
  await charge(saleOf(40, account), { chargePatronAccountViaProxy: noReply })
  expect(toasts).toEqual(['Account charge queued — will finalise when this terminal reconnects.'])

  // 40 fitted under 50 when the till queued it; under 30 the backend refuses it. The entry stays
  // pending with its error, to be tried again.
  await one(
    'update patron_accounts set credit_limit = 30 where patron_id = $1 returning id',
    account.selectedPatron.id,
  )
  expect(await syncPendingAccountCharges(chargePatronAccountViaProxy)).toEqual({ sent: 0, failed: 1 })
  expect(pendingAccountCharges()).toMatchObject([
    { amount: 40, attempts: 1, last_error: 'Over credit limit (R30.00)' },
  ])
})

it('holds the cart for a wallet charge that may have been made, and frees it after a refusal', async () => {
  const wallet = { id: 'w', status: 'active', balance: 100, memberName: null, memberPhone: null }
  const sale = saleOf(80, { selectedPatron: { id: 'patron', name: 'Lerato Mokoena' } })
  const pay = (answer: ChargeRoads['chargePatronWalletViaProxy']) =>
    chargeSale('wallet', sale, wallet, cart, {
      signedInUserId: null,
      chargePatronAccountViaProxy: noReply,
      chargePatronWalletViaProxy: answer,
    })
  // Without an answer the money may have moved, so the cart stays held; the clear refusal that
  // follows frees it.
  await expect(pay(noReply)).rejects.toThrow('No reply')
  expect(chargedTender()).toBe('wallet')
  await expect(pay(async () => ({ ok: false, error: 'Balance too low' }))).rejects.toThrow('Balance too low')
  expect(chargedTender()).toBeNull()
  // The approval names no amount and the wallet no member, so the amount asked for and the
  // patron's name stand in.
  const approval = { authorizationId: 'A1', transactionId: null, newBalance: 20, authorizedAt: 'now' }
  expect(await pay(async () => ({ ok: true, ...approval }))).toMatchObject({
    amount: 80,
    balanceAfter: 20,
    memberName: 'Lerato Mokoena',
  })
})
