/*
 * Runs the settlement actions against a real test backend, with sales, wallet charges, vouchers
 * and orders made through the same functions a till calls. The helpers build these step by step,
 * so that a test can look at the totals in between, and direct SQL is used to set up or alter what
 * the calls don't cover. The backend is shared by the tests, but each gets a new shop, so its
 * totals start at 0.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { type Backend, clientFor, newPerson, type Person, startTestBackend, takeWallets } from '../../testing'
import { newSale, openShop, type Shop } from '../sync-terminal-data/fixtures'
import type { SaleItem } from '../sync-terminal-data/sales/syncSale'

let backend: Backend
let shop: Shop
let memberId: string
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await openShop(backend)
  await takeWallets(backend, shop.tenant)
  // The wallet hangs on the app profile and the profile on the member. Sales and charges name the
  // member, so his id is kept and not the wallet's.
  const [wallet] = await rows<{ id: string; patron: string }>(
    `with patron as (
       insert into patrons (customer_id, name, phone_number) values ($1, 'Thandi Nkosi', '+27821234567') returning id
     ), profile as (
       insert into patron_app_profiles (customer_id, patron_id) select $1, id from patron returning id, patron_id
     )
     insert into patron_wallets (customer_id, patron_id) select $1, id from profile
     returning id, (select id from patron) as patron`,
    shop.tenant.id,
  )
  memberId = wallet!.patron
  // Enough for the purchases of any one test, so no charge fails for lack of money.
  await rows(
    `insert into patron_wallet_transactions (wallet_id, amount, transaction_type) values ($1, 1000, 'topup')`,
    wallet!.id,
  )
})

const rows = async <Row extends object>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * Refusals come back as data with `ok: false` and a code, so tests can compare them like any other
 * answer. Administrators ask unless another person is given.
 */
async function ask(action: string, fields: object = {}, person: Person = shop.tenant.people.customer_admin) {
  const client = await clientFor(backend, person)
  const { data } = await client.functions.invoke('app-operations', {
    body: { action, customerId: shop.tenant.id, ...fields },
  })
  return data
}

/**
 * Fixed when the module loads, and so earlier than what the tests create. That is why `settled`
 * and the later periods take a fresh `to`: with this one, new sales would lie outside.
 */
const TODAY = { from: new Date(Date.now() - 3_600_000).toISOString(), to: new Date().toISOString() }
const settled = async (fields: object = {}) =>
  ask('settlement', { ...TODAY, to: new Date().toISOString(), ...fields })

/**
 * Builds a sale with one line for each amount but doesn't send it; that is left to `send`. A
 * negative amount makes a sale that pays money back. `more` is spread last and can replace any
 * part.
 */
async function sell(amounts: number[], method: string, more: Partial<SaleItem> = {}) {
  const total = amounts.reduce((sum, amount) => sum + amount, 0)
  const item = newSale(shop, { patron_id: memberId, total_amount: total, payment_method: method })
  const sale_items = amounts.map((amount) => ({
    id: randomUUID(),
    product_id: shop.cola,
    quantity: 1,
    unit_price: amount,
    subtotal: amount,
  }))
  const sale = {
    ...item,
    sale_items,
    order_items: [],
    pos_payments: [{ id: randomUUID(), payment_method: method, amount: total }],
    ...more,
  }
  return { sale, lines: sale_items.map(({ id }) => id), send: () => shop.ask('sync_sale', { item: sale }) }
}

/**
 * Charges the wallet at once and leaves the sale unsent, as when a till has no connection. The
 * charge carries the client id of the sale, which is what ties the two together.
 */
async function payByWallet(...amounts: number[]) {
  const sold = await sell(amounts, 'wallet')
  const { client_sale_id: saleClientId } = sold.sale
  const charged = await shop.ask('charge_patron_wallet', {
    patronId: memberId,
    amount: sold.sale.sale.total_amount!,
    clientChargeId: `wal_${saleClientId}`,
    saleClientId,
  })
  expect(charged).toMatchObject({ ok: true })
  return sold
}

/**
 * Places an app order and lets the till accept it. A paid order is head office's money from the
 * start; for an unpaid one, `saleId` is the open sale the till still has to collect for.
 */
async function order(payment_state: string, total: number, more: object = {}) {
  const id = randomUUID()
  await rows(
    `insert into external_orders (id, customer_id, branch_id, order_number, source, payment_state, total, patron_id)
     values ($1, $2, $3, $4, 'customer_app', $5, $6, $7)`,
    id,
    shop.tenant.id,
    shop.tenant.branchId,
    `APP-${total}`,
    payment_state,
    total,
    memberId,
  )
  // The line has a name and no product id, so the name is all there is to find the product by.
  await rows(
    `insert into external_order_items (external_order_id, name, line_total) values ($1, 'Cola', $2)`,
    id,
    total,
  )
  const body = {
    orderId: id,
    action: 'accept',
    requestId: randomUUID(),
    terminalAuth: shop.identity,
    ...more,
  }
  const { data } = await shop.client.functions.invoke('external-order-action', { body })
  return { id, saleId: data.saleId as string }
}

it('owes each store what members have spent there of head office’s money, less what went back and the fees', async () => {
  expect(await ask('save_settlement_settings', { patch: { fee_percent: 2.5, fee_fixed: 1 } })).toEqual({
    ok: true,
  })
  const first = await payByWallet(120)
  const second = await payByWallet(50, 30)
  // Both wallets are charged by now, but without their sales nothing is owed yet.
  expect((await settled()).totals).toMatchObject({ gross: 0, transactions: 0 })
  // Its till had no line for a week, and its store was paid for that week meanwhile.
  await rows(
    `update patron_wallet_transactions set created_at = now() - interval '8 days' where amount = -120`,
  )
  // The charge is now 8 days old, well outside the period, but its sale only arrives here. The 120
  // must still be owed now, or the store would never get it.
  await first.send()
  const { saleId } = await second.send()

  const { data: refund } = await shop.client.functions.invoke('process-pos-refund', {
    body: {
      refundId: randomUUID(),
      branchId: shop.tenant.branchId,
      reason: 'Quality issue',
      tender: 'cash',
      lines: [{ saleItemId: second.lines[0]!, quantity: 1 }],
      originalSaleId: saleId,
      activeWaiterId: shop.tenant.people.branch_manager.id,
      terminalAuth: shop.identity,
    },
  })
  // The refund itself names no wallet, its tender being cash; this sale of -50 is what puts the
  // money back and points to the refund.
  const paidBack = await sell([-50], 'wallet', { refund_ids: [refund.refundId] } as never)
  expect(await paidBack.send()).toMatchObject({ ok: true })

  await order('paid', 100)
  const atTheTill = await order('unpaid', 60)
  // Closes the open sale of the unpaid order with cash. The store has that money in its own till,
  // so the 60 must not show up below.
  const cash = await sell([60], 'cash', { open_sale_id: atTheTill.saleId })
  expect(await cash.send()).toMatchObject({ ok: true })

  const { totals, branches } = await settled()
  // Wallet: 120 + 80 - 50 = 150. With the paid order of 100 that makes 250. The three transactions
  // are the two wallet sales and the order; paying back isn't one. The fee is 2.5% of 250, which
  // is 6.25, plus 3 times 1, so 9.25 is kept and 240.75 is paid.
  expect(totals).toMatchObject({
    gross: 250,
    wallet_amount: 150,
    order_amount: 100,
    transactions: 3,
    fee_total: 9.25,
    net_payable: 240.75,
    patrons: 1,
  })
  expect(branches).toMatchObject([
    { branch_id: shop.tenant.branchId, fee_percent_amount: 6.25, fee_fixed_amount: 3 },
  ])
  // The search uses the local spelling with a leading 0, while the member is stored with +27; both
  // have to match.
  const page = { ...TODAY, to: new Date().toISOString(), sort: { key: 'amount', direction: 'asc' } }
  const { lines } = await ask('settlement_lines', { ...page, search: '082 123 4567' })
  // Money paid back is a line of its own, although it isn't counted as a transaction.
  expect(lines.map(({ amount }: { amount: number }) => amount)).toEqual([-50, 80, 100, 120])
  expect((await ask('settlement_members', page)).members).toMatchObject([
    { patron_name: 'Thandi Nkosi', amount: 250, count: 3 },
  ])
})

it('follows what is voided, what a voucher of a closed wallet pays for, and orders that no till could take', async () => {
  const { saleId } = await (await payByWallet(70)).send()
  // Voiding comes after the sale has been counted, so the total has to follow the state of the
  // sale and drop back from 70 to 0.
  await rows(`update sales set payment_status = 'voided' where id = $1`, saleId)
  expect((await settled()).totals).toMatchObject({ gross: 0 })

  // The row in `internal.voucher_links` is what sets this voucher apart from an ordinary refund
  // voucher.
  const [voucher] = await rows<{ id: string; code: string }>(
    `with voucher as (
       insert into refund_vouchers (tenant_id, voucher_code, original_amount, remaining_balance)
       values ($1, internal.new_voucher_code(), 45.99, 45.99) returning id, voucher_code as code
     ), link as (insert into internal.voucher_links (digest, voucher_id) select id::text, id from voucher)
     select * from voucher`,
    shop.tenant.id,
  )
  // Goes the way of a till: look up the code, redeem a part, then send a sale that names the
  // redemption. What is left comes back as a new voucher with a code of its own.
  async function spend(code: string, amount: number) {
    const found = await shop.ask('lookup_refund_voucher', { code })
    const redemptionId = randomUUID()
    const { remainderVoucher } = await shop.ask('redeem_refund_voucher', {
      voucherId: found.voucher.id,
      redemptionId,
      amountToApply: amount,
      createRemainder: true,
    })
    const bought = await sell([amount], 'voucher', { redemption_ids: [redemptionId] } as never)
    expect(await bought.send()).toMatchObject({ ok: true })
    return remainderVoucher
  }
  const rest = await spend(voucher!.code, 20)
  // Pays with the remainder and not with the first voucher. 20 + 25.99 = 45.99, so money from a
  // closed wallet is followed through to the last voucher.
  await spend(rest!.voucher_code, 25.99)
  expect((await settled()).totals).toMatchObject({ wallet_amount: 45.99, gross: 45.99 })

  // The order's line says Cola, so after the renaming no product fits it and the till can't turn
  // the order into a sale.
  await rows(`update products set name = 'Lemonade', sku = 'L' where id = $1`, shop.cola)
  const { id } = await order('paid', 80)
  // Paid, but not yet handed over: nothing is owed for it.
  expect((await settled()).totals).toMatchObject({ order_amount: 0 })
  await rows(`update external_orders set state = 'collected' where id = $1`, id)
  // Once collected it counts even without a sale: 45.99 + 80 = 125.99.
  expect((await settled()).totals).toMatchObject({ order_amount: 80, gross: 125.99 })
})

it('shows a franchisee his own stores, and lets administrators alone set the fee', async () => {
  const { id: tenantId, branchId } = shop.tenant
  const [other] = await rows<{ id: string }>(
    `insert into branches (customer_id, name, code) values ($1, 'Far away', $2) returning id`,
    tenantId,
    randomUUID().slice(0, 8),
  )
  // One collected and paid order of 10 in each store, with the handoff blocked. 20 therefore means
  // both stores were seen, and 10 just one.
  await rows(
    `insert into external_orders (customer_id, branch_id, source, state, payment_state, sale_handoff_status, total)
     select $1, store, 'customer_app', 'collected', 'paid', 'blocked', 10 from unnest($2::uuid[]) as store`,
    tenantId,
    [branchId, other!.id],
  )
  const franchisee = await newPerson(backend, 'franchisee_admin', { tenantId, branchId })
  const period = { ...TODAY, to: new Date().toISOString() }
  expect((await ask('settlement', period)).totals).toMatchObject({ gross: 20 })
  expect(await ask('settlement', period, franchisee)).toMatchObject({
    totals: { gross: 10 },
    branches: [{ branch_id: branchId }],
    allBranches: [{ id: branchId }],
  })
  expect((await ask('settlement_lines', period, franchisee)).total).toBe(1)
  expect(await ask('orders', {}, franchisee)).toMatchObject({ total: 1, sum: 10 })
  const refused = { ok: false, code: 'FORBIDDEN' }
  // Naming a store of somebody else is refused outright and not answered with an empty settlement.
  expect(await ask('settlement', { ...period, branchId: other!.id }, franchisee)).toMatchObject(refused)

  // Has one key for the whole company and is no administrator: enough to see both stores, not
  // enough to set the fee.
  const bookkeeper = await newPerson(backend, 'brand_manager', { tenantId })
  await rows(
    `insert into user_permissions (user_id, permission) values ($1, 'manage_patron_app_wallets')`,
    bookkeeper.id,
  )
  expect((await ask('settlement', period, bookkeeper)).totals).toMatchObject({ gross: 20 })
  const patch = { fee_percent: 100.5 }
  // The same patch gets two answers: without the right it is forbidden, whatever it holds, and for
  // an administrator it is invalid because the percentage is above 100.
  expect(await ask('save_settlement_settings', { patch }, bookkeeper)).toMatchObject(refused)
  expect(await ask('save_settlement_settings', { patch })).toMatchObject({ ok: false, code: 'INVALID' })
})
