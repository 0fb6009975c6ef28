/*
 * Follows the money, vouchers, points and stock of a sale through what may happen to it later:
 * refunds, voids, corrected payments and pay-outs from the drawer. Most tests sell with `sell`,
 * ask for a refund with `refund` and pay it out with `payOut`, which syncs a sale below zero that
 * names the refund in `refund_ids`. A refund on a voucher needs no such cart, as its sale below
 * zero is there at once. Replies are then compared with what the tables hold. The last group needs
 * a database server, since it sends requests at the same time.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import type { FunctionInput, FunctionReply } from '../../../../src/core/serverFunctions'
import {
  type Backend,
  clientFor,
  enterCode,
  startServerBackend,
  startTestBackend,
  takeWallets,
} from '../../../testing'
import { asker, newSale, openShop, type Shop } from '../fixtures'
import type { Refused } from '../refused'
import type { SaleItem } from './syncSale'

let backend: Backend
let shop: Shop
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
// The backend is shared by the tests, so a new shop is what keeps their figures apart. Queries on
// sales, stock or vouchers should be narrowed by its branch, company or products, or they count
// the rows of earlier tests.
beforeEach(async () => {
  shop = await openShop(backend)
})

/**
 * An amount below zero is money that goes back to the customer by that method.
 */
type Part = [method: string, amount: number]
/**
 * The subtotal is that of the whole line, not of one piece. A line without a product is the head
 * of a combo.
 */
type Goods = [productId: string | null, quantity: number, subtotal: number]

/**
 * Sums of fractions drift in floating point: 0.1 + 0.2 gives 0.30000000000000004, which becomes
 * 0.3 here.
 */
const roundCents = (amount: number) => Math.round(amount * 100) / 100

/** A sale of these goods; what comes back has an amount below zero. */
function saleOf(at: Shop, goods: Goods[], parts: Part[], more: Partial<SaleItem> = {}): SaleItem {
  // The total comes from the payments and not from the goods, so goods of 30 with a payment of 20
  // make a sale of 20. The test has to add the discount of 10 itself.
  const total = parts.reduce((sum, [, amount]) => sum + amount, 0)
  const item = newSale(at, {
    total_amount: roundCents(total),
    payment_method: parts.length === 1 ? parts[0]![0] : 'split',
    ...more.sale,
  })
  // The unit price follows from the subtotal, so a line that comes back keeps a quantity above
  // zero and has a price below it: 1 piece for -500 is priced at -500. A quantity of zero would
  // make the price infinite or not a number.
  const sale_items = goods.map(([product_id, quantity, subtotal]) => ({
    id: randomUUID(),
    product_id,
    quantity,
    unit_price: subtotal / quantity,
    subtotal,
  }))
  const pos_payments = parts.map(([payment_method, amount]) => ({ id: randomUUID(), payment_method, amount }))
  // `more` may hold a `sale` with just a few fields, which `newSale` has been given above. Spread
  // last, it would replace the whole sale by those few, so `item.sale` has to come after it.
  return { ...item, sale_items, order_items: [], pos_payments, ...more, sale: item.sale }
}

/**
 * Stops the test here if the sale is refused. The ids in `lines` are in the order of the goods, so
 * `lines[0]` belongs to the first of them, and the tests count on that when they refund a line.
 */
async function sell(at: Shop, ...sale: [Goods[], Part[], Partial<SaleItem>?]) {
  const item = saleOf(at, ...sale)
  const reply = await at.ask('sync_sale', { item })
  expect(reply).toMatchObject({ ok: true })
  return { ...reply, lines: item.sale_items.map(({ id }) => id), clientSaleId: item.client_sale_id }
}

type RefundRequest = Partial<FunctionInput<'process-pos-refund'>> &
  Pick<FunctionInput<'process-pos-refund'>, 'originalSaleId'>

/**
 * Without more said, the branch manager asks for cash. Each call makes up a new `refundId`, so
 * calling twice with the same request means two refunds. A test that wants the same refund again
 * has to pass the id itself.
 */
async function refund(at: Shop, request: RefundRequest) {
  const { data, error } = await at.client.functions.invoke('process-pos-refund', {
    body: {
      refundId: randomUUID(),
      branchId: at.tenant.branchId,
      reason: 'Quality issue',
      tender: 'cash',
      lines: [],
      activeWaiterId: at.tenant.people.branch_manager.id,
      terminalAuth: at.identity,
      ...request,
    },
  })
  // The client puts an answer with an error status into `error`, with its body still unread in the
  // response. Reading it here gives the tests one kind of reply, whether it was refused by status
  // or by `ok`.
  const reply = error ? await error.context.json() : data
  return reply as FunctionReply<'process-pos-refund'> & Partial<Omit<Refused, 'ok'>>
}

/**
 * Goes straight to the tables, past the actions and their checks. Tests use it to prepare what no
 * till could write and to see what was really stored.
 */
const rows = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows
/**
 * Takes the first column of the first row, so the query must find one. No row at all throws
 * instead of giving null.
 */
const value = async (text: string, ...params: unknown[]) =>
  Object.values((await rows(text, ...params))[0]!)[0]
const stockOf = (product: string) => value('select quantity from branch_stock where product_id = $1', product)

/**
 * Opens a member with an account and a wallet, both ready to pay with. The phone number is random,
 * so that two members of one shop don't collide.
 */
async function openMember(at: Shop, { points = 0, limit = 1000, wallet = 1000 } = {}) {
  const { id: tenantId } = at.tenant
  const id = (await value(
    `insert into patrons (customer_id, name, phone_number, loyalty_points)
     values ($1, 'Thandi', '+2782' || floor(random() * 10000000), $2) returning id`,
    tenantId,
    points,
  )) as string
  const accountId = (await value(
    `insert into patron_accounts (customer_id, patron_id, credit_limit) values ($1, $2, $3) returning id`,
    tenantId,
    id,
    limit,
  )) as string
  await takeWallets(backend, { id: tenantId })
  // The wallet hangs on the member's app profile: its `patron_id` is the id of the profile and not
  // that of the member. Inserting the member's own id here would tie it to the wrong row.
  const walletId = (await value(
    `with profile as (insert into patron_app_profiles (customer_id, patron_id) values ($1, $2) returning id)
     insert into patron_wallets (customer_id, patron_id) select $1, id from profile returning id`,
    tenantId,
    id,
  )) as string
  // A wallet has no balance to set here. What is in it is the sum of its transactions, so the
  // opening amount has to be one of them.
  await rows(
    `insert into patron_wallet_transactions (wallet_id, amount, transaction_type) values ($1, $2, 'topup')`,
    walletId,
    wallet,
  )
  return {
    id,
    accountId,
    // These are functions and not values, so that a test can read the same figure before and after
    // a step.
    owes: () => value('select balance from patron_accounts where id = $1', accountId),
    inWallet: () =>
      value('select sum(amount) from patron_wallet_transactions where wallet_id = $1', walletId),
    points: () => value('select loyalty_points from patrons where id = $1', id),
    hasSpent: () => value('select cumulative_spend from patrons where id = $1', id),
  }
}

/** What the drawer of the shop gave and took, by the payments of its sales. */
const drawer = () =>
  value(
    `select coalesce(sum(amount), 0) from pos_payments join sales on sales.id = sale_id
     where branch_id = $1 and pos_payments.payment_method = 'cash' and payment_status = 'completed'`,
    shop.tenant.branchId,
  )

/** The cart of a refund: its lines below zero, and what else is bought. */
const payOut = (
  given: Awaited<ReturnType<typeof refund>>,
  parts: Part[],
  bought: Goods[] = [],
  more: Partial<SaleItem> = {},
) =>
  sell(
    shop,
    [
      ...given.lines.map(({ productId, quantity, amount }): Goods => [productId, quantity, -amount]),
      ...bought,
    ],
    parts,
    { refund_ids: [given.refundId], ...more },
  )

describe('a refund', () => {
  it('gives each line what was paid for it, to the cent, however it comes back', async () => {
    // Three lines of 10 with 10 off were paid with 20, so each is worth 6.666… and can't be given
    // back evenly in cents.
    const goods: Goods[] = [1, 2, 3].map(() => [shop.cola, 1, 10])
    const { saleId, lines } = await sell(shop, goods, [['cash', 20]], {
      sale: { discount_amount: 10 } as never,
    })
    const one = async (saleItemId: string) =>
      (await refund(shop, { originalSaleId: saleId, lines: [{ saleItemId, quantity: 1 }] })).totalAmount
    // The three parts add up to the 20.00 that was paid, where 6.67 each would give back 20.01.
    // They are the steps of the rounded running total: 6.67, 13.33 and 20.00.
    expect([await one(lines[0]!), await one(lines[1]!), await one(lines[2]!)]).toEqual([6.67, 6.66, 6.67])
    expect(
      await refund(shop, { originalSaleId: saleId, lines: [{ saleItemId: lines[0]!, quantity: 1 }] }),
    ).toMatchObject({
      ok: false,
      code: 'NOTHING_LEFT',
    })
    // The shop opens with 10 pieces, and three went out and came back. Nothing was paid out here,
    // so the goods return with the refund itself, and the refused fourth request has added none.
    expect(await stockOf(shop.cola)).toBe(10)

    // The same goods on one line, one by one and then more than there are.
    const whole = await sell(shop, [[shop.cola, 3, 30]], [['cash', 20]], {
      sale: { discount_amount: 10 } as never,
    })
    const some = async (quantity: number) =>
      refund(shop, { originalSaleId: whole.saleId, lines: [{ saleItemId: whole.lines[0]!, quantity }] })
    expect([(await some(1)).totalAmount, (await some(1)).totalAmount]).toEqual([6.67, 6.66])
    // Asking for two when one is left is refused as a whole. It neither gives the one that remains
    // nor uses it up, which is why the next request still gets its 6.67.
    expect(await some(2)).toMatchObject({ code: 'NOTHING_LEFT', error: 'Only 1 of Cola is left to refund' })
    expect((await some(1)).totalAmount).toBe(6.67)
  })

  it('is one however often it is asked for, and is paid out once', async () => {
    const { saleId, lines } = await sell(shop, [[shop.cola, 2, 20]], [['cash', 20]])
    const request = {
      refundId: randomUUID(),
      originalSaleId: saleId,
      lines: [{ saleItemId: lines[0]!, quantity: 1 }],
    }
    // The same `refundId` goes out twice. The second answer has to equal the first but for
    // `duplicate`, so that a till whose answer was lost can ask again without giving back another
    // 10.
    const first = await refund(shop, request)
    // Nobody who may stands there any more.
    expect(await refund(shop, { ...request, activeWaiterId: null })).toEqual({ ...first, duplicate: true })
    // The refund counts against the sale as soon as it is recorded, while the money still waits
    // for a cart that pays it out.
    expect((await shop.ask('find_sales', {})).sales).toMatchObject([
      { refunded: 10, is_refund_waiting: true },
    ])

    const paid = await payOut(first, [['cash', -10]])
    expect(paid.warning).toBeNull()
    // The drawer took 20 and gave 10.
    expect(await drawer()).toBe(10)
    // This is a new sale that names a refund already paid. It is accepted all the same, as `sell`
    // expects, but it has to come with a warning and leave a trace in the audit log below.
    const again = await payOut(first, [['cash', -10]])
    expect(again.warning).toContain(`${first.refundNumber} was paid out before`)
    // Money goes out here with no refund named at all, which gets a warning of its own.
    const bare = await sell(shop, [[shop.cola, 1, -500]], [['cash', -500]])
    expect(bare.warning).toContain('R500.00 was given back')
    // The lowest amount comes first, so -500 stands before -10. `told` is true when the reason has
    // either of the two wordings. The rightful pay-out of 10 must not be listed, so there are two
    // rows and not three.
    expect(
      await rows(
        `select amount, reason ~ 'was paid out before|was given back' as told from security_audit_log
         where branch_id = $1 and action_type = 'money_back_without_refund' order by amount`,
        shop.tenant.branchId,
      ),
    ).toEqual([
      { amount: -500, told: true },
      { amount: -10, told: true },
    ])
    const { refunds } = await shop.ask('read_sale', { saleId })
    // Neither the repeated request nor the second cart has left another refund. The one there is
    // still names the sale that paid it first.
    expect(refunds).toMatchObject([{ refundId: first.refundId, paidSaleId: paid.saleId }])
  })

  it('asks for somebody who may', async () => {
    const { saleId, lines } = await sell(shop, [[shop.cola, 2, 20]], [['cash', 20]])
    const request = { originalSaleId: saleId, lines: [{ saleItemId: lines[0]!, quantity: 1 }] }
    const { cashier } = shop.tenant.people
    expect(await refund(shop, { ...request, activeWaiterId: cashier.id })).toMatchObject({
      code: 'APPROVAL_NEEDED',
    })
    // The permission is given before the code is entered, so that the refusal that follows can
    // only be for the missing code.
    await rows(
      `insert into user_permissions (user_id, permission, customer_id) values ($1, 'return_item', $2)`,
      cashier.id,
      shop.tenant.id,
    )
    // A till may say that anybody stands there; it is whoever has entered his code.
    expect(await refund(shop, { ...request, activeWaiterId: cashier.id })).toMatchObject({ ok: false })
    await enterCode(backend, shop.tenant, cashier.id)
    expect(await refund(shop, { ...request, activeWaiterId: cashier.id })).toMatchObject({ ok: true })
  })

  it('goes back to wallet and account first, whatever is asked for', async () => {
    const member = await openMember(shop)
    const item = saleOf(
      shop,
      [[shop.cola, 2, 100]],
      [
        ['wallet', 40],
        ['cash', 60],
      ],
      {
        sale: { patron_id: member.id } as never,
      },
    )
    // The wallet is charged by a request of its own before the sale is synced. Its id is built
    // from the client id of the sale, so charge and sale can be matched.
    await shop.ask('charge_patron_wallet', {
      patronId: member.id,
      amount: 40,
      clientChargeId: `wal_${item.client_sale_id}`,
    })
    const { saleId } = await shop.ask('sync_sale', { item })
    const given = await refund(shop, { originalSaleId: saleId, fullSaleRefund: true })
    // The refund was asked for in cash, yet the 40 that came from the wallet are set aside for it.
    // Only the other 60 may leave the drawer.
    expect(given).toMatchObject({ totalAmount: 100, credits: { wallet: 40, account: 0, voucher: 0 } })
    // So far the credit is only promised: 1000 less the 40 spent are in the wallet, and the
    // member's spending still counts the whole sale. Both change when the refund is paid out
    // below.
    expect([await member.inWallet(), await member.hasSpent()]).toEqual([960, 100])
    await payOut(given, [
      ['wallet', -40],
      ['cash', -60],
    ])
    expect([await member.inWallet(), await member.hasSpent(), await drawer()]).toEqual([1000, 0, 0])
  })

  // The cola for 100 was charged to the account and is swapped for bread at 80. The cart is worth
  // -20, which lowers the debt from 100 to 80.
  it('of exchanged goods lowers what is still owed for those before them', async () => {
    const member = await openMember(shop)
    const item = saleOf(shop, [[shop.cola, 1, 100]], [['account', 100]], {
      sale: { patron_id: member.id } as never,
    })
    await shop.ask('charge_patron_account', {
      accountId: member.accountId,
      amount: 100,
      clientChargeId: `chg_${item.client_sale_id}`,
    })
    const first = await shop.ask('sync_sale', { item })
    const exchanged = await payOut(
      await refund(shop, { originalSaleId: first.saleId, fullSaleRefund: true }),
      [['account', -20]],
      [[shop.bread, 1, 80]],
    )
    expect(await member.owes()).toBe(80)
    // `lines[1]` is the bread, because `payOut` puts the returned lines before those that are
    // bought.
    const given = await refund(shop, {
      originalSaleId: exchanged.saleId,
      lines: [{ saleItemId: exchanged.lines[1]!, quantity: 1 }],
    })
    // The exchange itself only had a payment of -20 on the account. The bread was in truth paid
    // with the returned cola, so its 80 have to go to the account too, or they would leave as cash
    // that nobody ever paid in.
    expect(given).toMatchObject({ totalAmount: 80, credits: { account: 80 } })
    await payOut(given, [['account', -80]])
    expect([await member.owes(), await drawer()]).toEqual([0, 0])
  })

  it('on a voucher is no voucher for the day end as far as it goes back to the account', async () => {
    const member = await openMember(shop)
    const item = saleOf(shop, [[shop.cola, 1, 100]], [['account', 100]], {
      sale: { patron_id: member.id } as never,
    })
    const { saleId } = await shop.ask('sync_sale', { item })
    await refund(shop, { originalSaleId: saleId, fullSaleRefund: true, tender: 'voucher' })
    const { figures } = await shop.ask('read_day_end', {})
    // The sale brought 100 on the account and the refund takes 100 off it again. Counted by the
    // tender that was asked for, the day would show 100 on the account and -100 on vouchers.
    expect(figures.sales).toMatchObject({ total: 0, account: 0, voucher: 0 })
  })

  it('takes back the share of the points, and an exchange earns on what is sold', async () => {
    await rows(
      `insert into loyalty_settings (customer_id, program_type) values ($1, 'points_per_rand')`,
      shop.tenant.id,
    )
    const member = await openMember(shop, { points: 100 })
    // The till says how many points a sale earns, so the tests pass them along with the member.
    const earning = (points_to_award: number) =>
      ({ sale: { patron_id: member.id }, loyalty: { patron_id: member.id, points_to_award } }) as never
    const { saleId, lines } = await sell(shop, [[shop.cola, 2, 100]], [['cash', 100]], earning(100))
    expect(await member.points()).toBe(200)
    const one = { originalSaleId: saleId, lines: [{ saleItemId: lines[0]!, quantity: 1 }] }
    const given = await refund(shop, one)
    // One of two colas came back, so half of the 100 earned points go at once, before any money is
    // paid: 200 becomes 150.
    expect(await member.points()).toBe(150)
    const stock = await stockOf(shop.cola)
    // The returned cola is worth 50 and the new one costs 80, so the customer adds 30. The points
    // are for the 80 that are sold and not for the 30 that are paid, which makes 150 into 230.
    await payOut(given, [['cash', 30]], [[shop.cola, 1, 80]], earning(80))
    expect(await member.points()).toBe(230)
    // Stock was read after the refund had brought its piece back. The cart's line below zero must
    // not bring it back again, so only the new cola is taken off.
    expect(await stockOf(shop.cola)).toBe(Number(stock) - 1)
    // The same request without a `refundId` is a new refund, this time of the second cola. It
    // takes the other 50 points.
    await refund(shop, one)
    expect(await member.points()).toBe(180)
  })

  it('gives no VAT back of what was sold before the shop was registered for it', async () => {
    // At 15% a price of 115 would hold 15 of VAT. The sale says it had none, and the refund has to
    // follow the sale rather than work it out anew.
    const untaxed = { sale: { tax_amount: 0 } } as never
    const { saleId } = await sell(shop, [[shop.cola, 1, 115]], [['cash', 115]], untaxed)
    const given = await refund(shop, { originalSaleId: saleId, fullSaleRefund: true, tender: 'voucher' })
    expect(await rows('select total_amount, tax_amount from sales where id = $1', given.paidSaleId)).toEqual([
      { total_amount: -115, tax_amount: 0 },
    ])
  })

  it('on a voucher is a sale below zero with the right VAT, and the voucher is money', async () => {
    const { saleId } = await sell(shop, [[shop.cola, 1, 115]], [['cash', 115]])
    const given = await refund(shop, { originalSaleId: saleId, fullSaleRefund: true, tender: 'voucher' })
    // On a voucher nothing has to wait for a cart: the slip is active and worth its full amount in
    // the first answer, and `paidSaleId` names a sale already.
    expect(given).toMatchObject({ voucher: { amount: 115, left: 115, status: 'active' } })
    expect(
      await rows(
        'select total_amount, tax_amount, notes, waiter_id from sales where id = $1',
        given.paidSaleId,
      ),
    ).toEqual([
      { total_amount: -115, tax_amount: -15, notes: null, waiter_id: shop.tenant.people.branch_manager.id },
    ])
    // Looking the voucher up by its code comes first, as it notes that the slip was shown at this
    // branch. The id alone would be refused when it is redeemed.
    const { voucher } = await shop.ask('lookup_refund_voucher', { code: given.voucher!.code })
    // The voucher has the id of its refund, which the tests below use as well.
    expect(voucher).toMatchObject({ id: given.refundId, remaining_balance: 115 })
    // Bought again with it, that comes back on a voucher too.
    const redemptionId = randomUUID()
    // The voucher is used before the sale exists. The sale then names the redemption in
    // `redemption_ids`, and that is how the redemption gets its `sale_id`.
    await shop.ask('redeem_refund_voucher', { voucherId: voucher.id, redemptionId, amountToApply: 115 })
    const bought = await sell(shop, [[shop.cola, 1, 115]], [['voucher', 115]], {
      redemption_ids: [redemptionId],
    })
    expect(await value('select sale_id from voucher_redemptions where id = $1', redemptionId)).toBe(
      bought.saleId,
    )
    const back = await refund(shop, { originalSaleId: bought.saleId, fullSaleRefund: true })
    // Cash was asked for by default, but what was paid with a voucher goes back on one. It is
    // worth nothing while it waits, so the slip can't be spent before the cart is finished.
    expect(back).toMatchObject({ credits: { voucher: 115 }, voucher: { status: 'waiting', left: 0 } })
    // A till could write any amount there.
    await payOut(back, [['voucher', -5000]])
    const { voucher: second } = await shop.ask('lookup_refund_voucher', { code: back.voucher!.code })
    // The new slip is worth the 115 of the refund and not the 5000 of the cart. The drawer still
    // holds the 115 of the first sale, so none of it was turned into cash.
    expect([second.remaining_balance, await drawer()]).toEqual([115, 115])
  })

  it('brings back what a combo was made of, and the serial that is named', async () => {
    const { id: tenantId, branchId } = shop.tenant
    const combo = await value(
      `insert into combos (tenant_id, name) values ($1, 'Deal') returning id`,
      tenantId,
    )
    const unit = (await value(
      `insert into stock_units (tenant_id, branch_id, product_id, serial_number) values ($1, $2, $3, 'S1') returning id`,
      tenantId,
      branchId,
      shop.bread,
    )) as string
    // The combo's head has the whole price and the goods in it are lines at 0. Two deals for 120
    // hold two colas, and one for 60 holds the bread with the serial number.
    const item = saleOf(
      shop,
      [
        [null, 2, 120],
        [shop.cola, 2, 0],
        [null, 1, 60],
        [shop.bread, 1, 0],
      ],
      [['cash', 180]],
      {
        stock_unit_ids: [unit],
      },
    )
    // The heads and the goods in them share the combo's id, which is what ties a cola at 0 to the
    // deal it was sold in.
    for (const line of item.sale_items) line.combo_id = combo as string
    const { saleId } = await shop.ask('sync_sale', { item })
    expect([await stockOf(shop.cola), await stockOf(shop.bread)]).toEqual([8, 9])
    const { lines } = await shop.ask('read_sale', { saleId })
    // Picks a line by its place in what `read_sale` returns, so this relies on the lines coming
    // back in the order in which they were sold.
    const back = (at: number, more = {}) =>
      refund(shop, { originalSaleId: saleId, lines: [{ saleItemId: lines[at]!.id, quantity: 1 }], ...more })
    // One of the two deals comes back, which is half of the 120. One cola returns with it, so its
    // stock goes from 8 to 9 while the bread stays at 9.
    expect(await back(0)).toMatchObject({ totalAmount: 60, lines: [{ name: 'Deal' }] })
    expect([await stockOf(shop.cola), await stockOf(shop.bread)]).toEqual([9, 9])
    // The cola line can't be refunded by itself. It would bring the goods back a second time,
    // though its price is in the head.
    expect(await back(1)).toMatchObject({ ok: false })
    // The bread is one particular piece, so the request names its serial. The stock rises to 10
    // and that unit is for sale again.
    const { paidSaleId } = await back(2, { stockUnitIds: [unit], tender: 'voucher' })
    expect([await stockOf(shop.cola), await stockOf(shop.bread)]).toEqual([9, 10])
    // Reports take its money from what combos have brought.
    expect(await value('select combo_id from sale_items where sale_id = $1', paidSaleId)).toBe(combo)
    expect(await value('select status from stock_units where id = $1', unit)).toBe('in_stock')
  })
})

describe('a voucher on a sale', () => {
  let voucherId: string
  // The default is read at each call, so it is the voucher that `beforeEach` made for the running
  // test.
  const left = (id = voucherId) => value('select remaining_balance from refund_vouchers where id = $1', id)
  beforeEach(async () => {
    voucherId = (await value(
      `insert into refund_vouchers (tenant_id, branch_id, voucher_code, original_amount, remaining_balance)
       values ($1, $2, 'VCH-A', 100, 100) returning id`,
      shop.tenant.id,
      shop.tenant.branchId,
    )) as string
    // Shows the slip at this branch, without which the tests below would be refused for knowing no
    // more than an id.
    await shop.ask('lookup_refund_voucher', { code: 'VCH-A' })
  })

  it('is money for whoever has its code, and its id is none', async () => {
    const { saleId } = await sell(shop, [[shop.cola, 1, 100]], [['cash', 100]])
    const given = await refund(shop, { originalSaleId: saleId, fullSaleRefund: true, tender: 'voucher' })
    // Every till can read this.
    const { refunds } = await shop.ask('read_sale', { saleId })
    // The refund's id is the voucher's id as well, so reading the sale is enough to learn it. That
    // must not be enough to spend the voucher or to give money back to it.
    const use = { voucherId: refunds[0]!.refundId, redemptionId: randomUUID(), amountToApply: 1 }
    for (const reply of [
      await shop.ask('redeem_refund_voucher', { ...use, createRemainder: true }),
      await shop.ask('give_back_voucher', use),
    ]) {
      expect(reply).toMatchObject({ ok: false, code: 'INVALID' })
    }
    // Nobody is signed in, yet the repeated request gets the voucher with its code, since its
    // first answer may have been lost.
    const again = { refundId: given.refundId, originalSaleId: saleId, activeWaiterId: null }
    expect((await refund(shop, again)).voucher).toEqual(given.voucher)
    // That leave ends with time. Once the refund is an hour old, the same request needs somebody
    // who may allow it.
    await rows(`update refunds set created_at = now() - interval '1 hour' where id = $1`, given.refundId)
    expect(await refund(shop, again)).toMatchObject({ ok: false, code: 'APPROVAL_NEEDED' })

    await shop.ask('lookup_refund_voucher', { code: given.voucher!.code })
    // Nothing but the lookup by code has changed since the refusal above. One of the 100 is spent,
    // so 99 are left.
    expect(await shop.ask('redeem_refund_voucher', use)).toMatchObject({ ok: true, remainingAfter: 99 })
  })

  // Using 30 of 100 with `createRemainder` puts the other 70 on a new slip. Taking it off again
  // must leave the old slip with 100 and the new one with nothing, or the customer would hold 170.
  it('can be taken off, before and after its redemption arrives, and is worth as much as before', async () => {
    const redemption = { voucherId, redemptionId: randomUUID(), amountToApply: 30, createRemainder: true }
    const { remainderVoucher } = await shop.ask('redeem_refund_voucher', redemption)
    // The second round stands for a till that never got the answer. Giving back twice must not add
    // the 30 twice.
    for (const _ of ['first', 'answer lost']) {
      expect(await shop.ask('give_back_voucher', redemption)).toMatchObject({
        voucher: { remaining_balance: 100 },
      })
    }
    expect([await left(), await left(remainderVoucher!.id)]).toEqual([100, 0])
    // Here the give-back arrives before the redemption it undoes. It has to be remembered, so that
    // the late redemption is refused and the slip keeps its 100.
    const late = { ...redemption, redemptionId: randomUUID() }
    await shop.ask('give_back_voucher', late)
    expect(await shop.ask('redeem_refund_voucher', late)).toMatchObject({ code: 'VOUCHER_SPENT' })
    expect(await left()).toBe(100)
  })

  it('names the slip that is worth something when it is used again', async () => {
    // Each call makes a new redemption. The first is given back, which leaves its remainder slip
    // worth nothing, and the second must not hand that slip out again but the one with the 70 on
    // it.
    const use = () => ({ voucherId, redemptionId: randomUUID(), amountToApply: 30, createRemainder: true })
    const first = use()
    await shop.ask('redeem_refund_voucher', first)
    await shop.ask('give_back_voucher', first)
    const { remainderVoucher } = await shop.ask('redeem_refund_voucher', use())
    const { voucher } = await shop.ask('lookup_refund_voucher', { code: remainderVoucher!.voucher_code })
    expect(voucher).toMatchObject({ id: remainderVoucher!.id, remaining_balance: 70 })
  })

  // The slip is split first and the till misses the answer. Its queue then sends the same
  // redemption without `createRemainder`, since it knows of no new slip and the customer still has
  // the old one.
  it('keeps its rest when the till that used it never heard of the new one', async () => {
    const redemption = { voucherId, redemptionId: randomUUID(), amountToApply: 30 }
    await shop.ask('redeem_refund_voucher', { ...redemption, createRemainder: true })
    for (const _ of ['from the queue', 'answer lost']) {
      expect(await shop.ask('redeem_refund_voucher', redemption)).toMatchObject({
        remainingAfter: 70,
        remainderVoucher: null,
      })
    }
    // A remainder slip has the id of the redemption that made it. The 70 moved back to the old
    // slip, so the new one must be empty or they could be spent twice.
    expect([await left(), await left(redemption.redemptionId)]).toEqual([70, 0])
  })

  it('that has paid is given back when the sale is voided, and not before', async () => {
    const redemption = { voucherId, redemptionId: randomUUID(), amountToApply: 20 }
    await shop.ask('redeem_refund_voucher', redemption)
    const { saleId } = await sell(shop, [[shop.cola, 1, 20]], [['voucher', 20]], {
      redemption_ids: [redemption.redemptionId],
    })
    // Once a sale is paid with the redemption, giving it back would return the money and leave the
    // goods sold. Only voiding that sale may do so.
    expect(await shop.ask('give_back_voucher', redemption)).toMatchObject({ code: 'VOUCHER_SPENT' })
    const allowed = { staffId: shop.tenant.people.branch_manager.id }
    const request = { saleId, reason: 'Duplicate transaction', allowed }
    const first = await shop.ask('void_sale', request)
    // The answer names the vouchers that got their money back, so that the till can tell their
    // worth: 80 plus 20 is 100 again.
    expect(first).toMatchObject({ ok: true, duplicate: false, vouchers: [{ remaining_balance: 100 }] })
    // The second void answers with the same `voidId` and changes nothing. The checks below find a
    // single row in `voids` and a single event for it, and the stock is back at 10 rather than 11.
    expect(await shop.ask('void_sale', request)).toEqual({ ...first, duplicate: true })
    expect(await rows('select reason, voided_by from voids where sale_id = $1', saleId)).toEqual([
      { reason: 'Duplicate transaction', voided_by: allowed.staffId },
    ])
    expect(await value(`select count(*) from events where entity_id = $1`, first.voidId)).toBe(1)
    expect([await left(), await stockOf(shop.cola)]).toEqual([100, 10])
  })
})

it('voids no sale of which money has left already, and gives back what was charged for another', async () => {
  const allowed = { staffId: shop.tenant.people.branch_manager.id }
  const { saleId, lines } = await sell(shop, [[shop.cola, 2, 20]], [['cash', 20]])
  const given = await refund(shop, {
    originalSaleId: saleId,
    lines: [{ saleItemId: lines[0]!, quantity: 1 }],
  })
  const paid = await payOut(given, [['cash', -10]])
  // Neither side may be voided. Undoing the sale would give back the 10 that left already, and
  // undoing the pay-out would leave a refund that counts as paid without its money.
  for (const id of [saleId, paid.saleId]) {
    expect(await shop.ask('void_sale', { saleId: id, reason: 'Error', allowed })).toMatchObject({
      code: 'INVALID',
    })
  }
  const member = await openMember(shop)
  const item = saleOf(shop, [[shop.cola, 1, 50]], [['account', 50]], {
    sale: { patron_id: member.id } as never,
  })
  const clientChargeId = `chg_${item.client_sale_id}`
  const charge = {
    accountId: member.accountId,
    amount: 50,
    clientChargeId,
    saleClientId: item.client_sale_id,
  }
  await shop.ask('charge_patron_account', charge)
  const sale = await shop.ask('sync_sale', { item })
  // The status is set in the table and not through `void_sale`. The debt of 50 still has to go, so
  // this holds the database itself to giving the charge back, whoever voids the sale.
  await rows(`update sales set payment_status = 'voided' where id = $1`, sale.saleId)
  expect(await member.owes()).toBe(0)
})

it('corrects a payment with its rows, and the account follows it both ways', async () => {
  const member = await openMember(shop, { limit: 60 })
  const item = saleOf(shop, [[shop.cola, 1, 38]], [['account', 38]], {
    sale: { patron_id: member.id } as never,
  })
  await shop.ask('charge_patron_account', {
    accountId: member.accountId,
    amount: 38,
    clientChargeId: `chg_${item.client_sale_id}`,
  })
  const { saleId } = await shop.ask('sync_sale', { item })
  const manager = shop.tenant.people.branch_manager
  // Each correction gets an approval of its own, good for a minute, for this terminal and this
  // permission.
  const correct = async (method: 'cash' | 'account') => {
    const approvalId = (await value(
      `insert into internal.manager_approvals (manager_id, branch_id, terminal_id, permission, expires_at)
       values ($1, $2, $3, 'change_payment_type', now() + interval '1 minute') returning id`,
      manager.id,
      shop.tenant.branchId,
      shop.tenant.terminalId,
    )) as string
    return shop.ask('change_payment_type', {
      saleId,
      method,
      reason: 'Paid in cash',
      approval: { managerId: manager.id, approvalId },
    })
  }
  expect(await correct('cash')).toMatchObject({ ok: true, was: 'account', isCounted: false })
  // The 38 move from the account to the drawer, and the next correction moves them back. The sum
  // of both stays 38 throughout.
  expect([await member.owes(), await drawer()]).toEqual([0, 38])
  expect(await correct('account')).toMatchObject({ ok: true, was: 'cash' })
  expect([await member.owes(), await drawer()]).toEqual([38, 0])
  await correct('cash')
  expect(await member.owes()).toBe(0)
  // With 30 owed already, another 38 would make 68, which is over the limit of 60.
  await rows('update patron_accounts set balance = 30 where id = $1', member.accountId)
  expect(await correct('account')).toMatchObject({ ok: false, error: 'Over credit limit (R60.00)' })
  // The refused correction has changed nothing: the payment is still in cash. Had its row been
  // altered before the limit was checked, the drawer would be short of 38.
  expect(await drawer()).toBe(38)
})

it('shows whoever closes the day what was sent as a voucher or wallet and took nothing off one, until that is corrected', async () => {
  const returned = await sell(shop, [[shop.cola, 1, 38]], [['cash', 38]])
  const { voucher } = await refund(shop, {
    originalSaleId: returned.saleId,
    fullSaleRefund: true,
    tender: 'voucher',
  })
  const shown = await shop.ask('lookup_refund_voucher', { code: voucher!.code })
  const use = { voucherId: shown.voucher.id, redemptionId: randomUUID(), amountToApply: 38 }
  // This sale is only built here and sent further down, because its redemption needs to arrive
  // after it.
  const paid = saleOf(shop, [[shop.cola, 1, 38]], [['voucher', 38]])
  // A till says that 50 were paid by voucher, but no redemption belongs to the sale. That is what
  // the day end has to list.
  const { order_number } = await sell(shop, [[shop.cola, 1, 50]], [['voucher', 50]])
  const missing = async () => (await shop.ask('read_day_end', {})).figures.missingVouchers

  // From a queue the sale may arrive first.
  await shop.ask('sync_sale', { item: paid })
  expect(await missing()).toMatchObject([{ amount: 50 }, { amount: 38 }])
  // The redemption names the sale by its client id, which ties the two together though the sale
  // came first. The 38 leave the list and the 50 remain.
  await shop.ask('redeem_refund_voucher', { ...use, saleClientId: paid.client_sale_id })
  expect(await missing()).toMatchObject([{ order_number, staff: expect.any(String), amount: 50 }])

  // The same with a wallet: the sale has neither a member nor a charge behind it.
  const byApp = await sell(shop, [[shop.cola, 1, 20]], [['wallet', 20]])
  expect(await missing()).toMatchObject([{ amount: 50 }, { id: byApp.saleId, amount: 20 }])

  const { id: managerId } = shop.tenant.people.branch_manager
  // The list is built in full before the first correction is made, so `missing()` still begins
  // with the sale of 50 when its id is read.
  for (const [sale, outcome] of [
    [byApp.saleId, { ok: true, was: 'wallet' }],
    [(await missing())[0]!.id, { ok: true, was: 'voucher' }],
    [(await shop.ask('find_sales', { amount: 38 })).sales[0]!.id, { code: 'INVALID' }],
  ] as const) {
    const approvalId = (await value(
      `insert into internal.manager_approvals (manager_id, branch_id, terminal_id, permission, expires_at)
       values ($1, $2, $3, 'change_payment_type', now() + interval '1 minute') returning id`,
      managerId,
      shop.tenant.branchId,
      shop.tenant.terminalId,
    )) as string
    const correction = { saleId: sale, method: 'cash' as const, reason: 'It was cash' }
    expect(
      await shop.ask('change_payment_type', { ...correction, approval: { managerId, approvalId } }),
    ).toMatchObject(outcome)
  }
  // The drawer has the 38 of the first sale and the corrected 50 and 20, which makes 108. The
  // refund on a voucher took nothing out of it.
  expect([await missing(), await drawer()]).toEqual([[], 108])
})

it('gives the points of a sale to nobody but the member who is on it, for no more than was paid', async () => {
  await rows('insert into loyalty_settings (customer_id) values ($1)', shop.tenant.id)
  const [member, other] = [await openMember(shop), await openMember(shop)]
  const onSale = await sell(shop, [[shop.cola, 1, 38]], [['cash', 38]], {
    sale: { patron_id: member.id } as never,
  })
  const forNobody = await sell(shop, [[shop.cola, 1, 38]], [['cash', 38]])
  // The other member is on neither sale: one belongs to somebody else and one to nobody. Both ways
  // in which a till can send points have to refuse him.
  for (const { saleId, clientSaleId } of [onSale, forNobody]) {
    const claim = { patronId: other.id, points: 38 }
    expect(await shop.ask('award_offline_loyalty', { ...claim, saleId })).toMatchObject({ code: 'INVALID' })
    const entry = { ...claim, entryId: randomUUID(), kind: 'earn' as const, saleClientId: clientSaleId }
    expect(await shop.ask('move_offline_points', entry)).toMatchObject({ code: 'INVALID' })
  }
  const award = { patronId: member.id, points: 38, saleId: onSale.saleId }
  expect(await shop.ask('award_offline_loyalty', award)).toMatchObject({ newBalance: 38 })
  expect([await member.points(), await other.points()]).toEqual([38, 0])

  // The total claims a million while the payment is 38.
  const boasted = await sell(shop, [[shop.cola, 1, 38]], [['cash', 38]], {
    sale: { patron_id: member.id, total_amount: 1_000_000 } as never,
  })
  // The request isn't refused but cut down to what was paid: 38 points come on top of the 38 from
  // before, which makes 76.
  expect(
    await shop.ask('award_offline_loyalty', { ...award, saleId: boasted.saleId, points: 1_000_000 }),
  ).toMatchObject({ newBalance: 76 })
})

it('takes a pay-out back though it arrives later, with what it paid, and corrects one in a single step', async () => {
  const { id, branchId, terminalId } = shop.tenant
  const book = await value(
    `insert into accounting_books (customer_id, name) values ($1, 'B') returning id`,
    id,
  )
  // The shop gets its accounts and is linked to the book, so that pay-outs are booked there. The
  // last part of this test reads those accounts.
  await rows('select seed_default_coa($1), internal.link_stores($1)', book)
  const supplier = (await value(
    `insert into fin_suppliers (book_id, name) values ($1, 'Joe') returning id`,
    book,
  )) as string
  await rows(
    `insert into purchase_invoices (book_id, supplier_id, invoice_number, total_cost) values ($1, $2, 'I1', 300)`,
    book,
    supplier,
  )
  // Each call makes a new client id, by which the pay-out can be taken back even when the till
  // never learned its row id.
  const payout = (p_amount: number, more = {}) => ({
    p_terminal_id: terminalId,
    p_branch_id: branchId,
    p_trading_date: '2027-01-01',
    p_kind: 'banking',
    p_amount,
    p_client_payout_id: `offline_po_${randomUUID()}`,
    ...more,
  })
  const paidOut = () =>
    value('select coalesce(sum(amount), 0) from drawer_payouts where branch_id = $1', branchId)

  // Of these two, `unheard` was registered without the till hearing of it, and `never` hasn't
  // arrived at all. Taking either back has to succeed, and so does doing it twice.
  const unheard = payout(500)
  await shop.ask('register_drawer_payout', { payout: unheard })
  const never = payout(70)
  for (const { p_client_payout_id: payoutId } of [unheard, unheard, never]) {
    expect(await shop.ask('void_drawer_payout', { payoutId })).toEqual({ ok: true })
  }
  // Both arrive after they were taken back. They are answered with `ok`, so that a queue can drop
  // them, but marked as voided, and no money is counted for them.
  for (const late of [unheard, never]) {
    expect(await shop.ask('register_drawer_payout', { payout: late })).toMatchObject({
      ok: true,
      isVoided: true,
    })
  }
  expect(await paidOut()).toBe(0)

  const onInvoice = () => value('select amount_paid from purchase_invoices where supplier_id = $1', supplier)
  const veg = { p_kind: 'supplier', p_supplier_id: supplier }
  const first = await shop.ask('register_drawer_payout', { payout: payout(200, veg) })
  const replaces = first.payout.id
  // A pay-out that names another in `replaces` takes its place in one step. The drawer and the
  // invoice both end at 120. Adding the new one without undoing the old would show 320.
  expect(await shop.ask('register_drawer_payout', { payout: payout(120, veg), replaces })).toMatchObject({
    ok: true,
  })
  expect([await paidOut(), await onInvoice()]).toEqual([120, 120])

  // The drawer was counted with it.
  const counted = await shop.ask('register_drawer_payout', { payout: payout(300) })
  // Closing the shift on the same trading date makes the 300 part of a drawer that was counted.
  // From here on a till may neither void nor replace it.
  await shop.ask('sync_terminal_shift_close', {
    item: {
      client_closure_id: randomUUID(),
      branch_id: branchId,
      trading_date: '2027-01-01',
      closed_at: new Date().toISOString(),
    },
  })
  const refused = { ok: false, code: 'INVALID' }
  const { id: payoutId } = counted.payout
  expect(await shop.ask('void_drawer_payout', { payoutId })).toMatchObject(refused)
  const cheaper = { payout: payout(1), replaces: payoutId }
  expect(await shop.ask('register_drawer_payout', cheaper)).toMatchObject(refused)
  // The 120 for the supplier and the counted 300 are both still there, so the refused replacement
  // has not undone the old pay-out on its way.
  expect(await paidOut()).toBe(420)

  // A manager corrects it. What the drawer has given to the bank stays, so the difference is missing from its count.
  const manager = asker(await clientFor(backend, shop.tenant.people.branch_manager), { branchId })
  // Sorted by account code, so the first number is the balance of 1010 and the second that of
  // 6900, which is how they are taken apart below.
  const booked = async () =>
    (
      await rows(
        `select account_code as account, balance::float from accounts
         where book_id = $1 and account_code in ('1010', '6900') order by 1`,
        book,
      )
    ).map(({ balance }) => balance as number)
  const [cash, differences] = await booked()
  const corrected = await manager('register_drawer_payout', cheaper)
  // The pay-out falls from 300 to 1. The first account keeps its balance and the 299 between them
  // go to the differences.
  expect(await booked()).toEqual([cash, differences! + 299])
  await manager('void_drawer_payout', { payoutId: corrected.payout.id })
  // Voiding the replacement adds its last 1, so the whole 300 now stand as a difference, measured
  // from the balance before both steps.
  expect(await booked()).toEqual([cash, differences! + 300])
})

it('sells a quote to whoever comes for it, and no longer once it is withdrawn', async () => {
  const quote = (await value(
    `insert into quotes (tenant_id, customer_name, quote_number, status) values ($1, 'Sipho', 'Q-1', 'sent') returning id`,
    shop.tenant.id,
  )) as string
  // A thousand pieces at 0.35 make 350. A unit price rounded to full units or a wrong quantity
  // would show in the loaded line.
  await rows(
    `insert into quote_items (quote_id, product_id, quantity, unit_price, line_total_excl) values ($1, $2, 1000, 0.35, 350)`,
    quote,
    shop.cola,
  )
  expect((await shop.ask('list_quotes', {})).quotes).toMatchObject([{ id: quote, quote_number: 'Q-1' }])
  const { lines } = await shop.ask('load_quote', { quoteId: quote })
  expect(lines).toMatchObject([{ name: 'Cola', quantity: 1000, line_total_excl: 350 }])
  // Only `voided_at` is set and the status stays 'sent', so the refusal has to look at that column
  // and not at the status alone.
  await rows('update quotes set voided_at = now() where id = $1', quote)
  expect(await shop.ask('load_quote', { quoteId: quote })).toMatchObject({ code: 'INVALID' })
})

// Skipped unless DATABASE_URL is set. These tests are about requests that run against each other
// in a database server, which one after another would prove nothing.
describe.runIf(process.env.DATABASE_URL)('two tills at once', () => {
  let server: Backend
  beforeAll(async () => {
    server = await startServerBackend()
  })
  afterAll(() => server.close())

  it('refund the last item once', async () => {
    const busy = await openShop(server)
    const { saleId, lines } = await sell(busy, [[busy.cola, 3, 30]], [['cash', 30]])
    const request = { originalSaleId: saleId, lines: [{ saleItemId: lines[0]!, quantity: 1 }] }
    // Eight refunds, each with an id of its own, go for three pieces at once.
    const replies = await Promise.all(Array.from({ length: 8 }, () => refund(busy, request)))
    expect(replies.filter(({ ok }) => ok)).toHaveLength(3)
    // The five that come too late must all hear that nothing is left. Any other code would show
    // here, such as one that asks the till to try again.
    expect(new Set(replies.flatMap(({ code }) => code ?? []))).toEqual(new Set(['NOTHING_LEFT']))
  })

  it('give the money for a sale back once, by a refund or by a void', async () => {
    const busy = await openShop(server)
    const allowed = { staffId: busy.tenant.people.branch_manager.id }
    const given: number[] = []
    // Which request comes first is left to chance, so the race is run on eight sales and not on
    // one.
    for (let sale = 0; sale < 8; sale++) {
      const { saleId } = await sell(busy, [[busy.cola, 1, 10]], [['cash', 10]])
      const replies = await Promise.all([
        refund(busy, { originalSaleId: saleId, fullSaleRefund: true, tender: 'voucher' }),
        busy.ask('void_sale', { saleId, reason: 'Error', allowed }),
      ])
      given.push(replies.filter(({ ok }) => ok).length)
    }
    // In each round one of the two succeeds. A 2 would mean that the money was given back twice,
    // and a 0 that the two had blocked each other.
    expect(given).toEqual(Array(8).fill(1))
  })

  it('pay back while a third sends its queue, and none locks another out', async () => {
    const busy = await openShop(server)
    await server.context.db.query('select internal.equip_branch($1)', [busy.tenant.branchId])
    const queue = () => Array.from({ length: 20 }, () => newSale(busy, { offline_sync_status: 'retrying' }))
    const send = async (items: SaleItem[]) => (await busy.ask('sync_sales', { items })).results
    const sold = await send(queue())
    // Refunds of one till go one after another, as its cashier would do them. The sales are split
    // into halves below, so the two tills never ask for the same one.
    const payBack = async (sales: typeof sold) => {
      const replies = []
      for (const sale of sales) {
        const originalSaleId = sale.ok ? sale.saleId : ''
        replies.push(await refund(busy, { originalSaleId, fullSaleRefund: true, tender: 'voucher' }))
      }
      return replies
    }
    const sendAll = async () => [await send(queue()), await send(queue()), await send(queue())].flat()
    // Two tills pay back ten sales each while a third sends three queues of twenty, all in the
    // same branch and so on the same stock and books.
    const replies = await Promise.all([payBack(sold.slice(0, 10)), payBack(sold.slice(10)), sendAll()])
    // Comparing with an empty list prints the refusals themselves when the test fails, and not
    // just their number.
    expect(replies.flat().filter(({ ok }) => !ok)).toEqual([])
    // Looks across the whole database and not just this branch: nothing may be left that the books
    // have not taken up.
    const { rows: missing } = await server.context.db.query('select reason from internal.unposted_sources')
    expect(missing).toEqual([])
  })
})
