/*
 * Plays a random story of refunds, exchanges, voids, vouchers and pay-outs on a simulated till,
 * once for each seed, and then compares the books in the database with each other and with what
 * the drill remembers. `drill` makes the opening sales, takes the random steps and finishes what
 * is still open, and the test queries the result. The steps share `pos`, the tab that is open now,
 * and ask for a restart by returning 'power cut'. The `slips` map holds the vouchers that were
 * printed, and `told` the story that each failed expectation shows.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { ActionFields, ActionName } from '@/device/terminalProxy'
import type { PaymentChoice } from '@/sale/tender'
import { type Backend, enterCode, startTestBackend, takeWallets, trustDevice } from '../backend/testing'
import { newDevice } from './device'
import { type Random, randomFrom } from './random'
import { hushApplication, seedsToPlay } from './settings'
import { ON_THE_SHELF, openShop, type Shop } from './shop'

/*
 * Goods come back, are exchanged, voided and paid for with vouchers, and cash leaves the drawer, while the line and the
 * power fail. At the end each refund was paid out once, and everybody has what he paid less what he brought back: in his
 * hand, in his wallet, on his account and on vouchers. Backend and drawer know of the same pay-outs as the cashier.
 */

vi.mock('@/ui/layers/toast', () => import('@/testing/toasts'))
vi.mock('@/printing/receipts/printReceipt', () => ({ printReceipt: async () => {} }))
vi.mock('@/printing/slips/payoutSlip', () => ({ printPayoutSlip: async () => {} }))
/** Those that customers have in their hands. */
const slips = vi.hoisted(() => new Map<string, number>())
// Kept by code, so printing a voucher again replaces its amount instead of adding to it. The map
// has to be hoisted because vitest moves the mocks above the other declarations.
vi.mock('@/printing/slips/voucherSlip', () => ({
  printVoucherSlip: async ({ code, amount }: { code: string; amount: number }) =>
    void slips.set(code, amount),
}))
vi.mock('@/printing/slips/walletSlip', () => ({ printWalletApprovalSlip: async () => {} }))
vi.mock('@/printing/kitchen/routeKitchenTicket', () => ({
  routeKitchenTicket: async () => ({ printed: 0, skipped: 0, errors: [] }),
}))

const SEEDS = seedsToPlay(2)

/**
 * Must match the number of payment methods in the opening loop of `drill`, as `sale` draws its
 * index from this range.
 */
const SALES = 5
const STEPS = 10
const IN_WALLET = 100_000

/**
 * Shared by all seeds. Each opens a shop of its own, so a query has to name its branch, tenant,
 * wallet or the like, or it would count another seed's rows.
 */
let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
  hushApplication()
})
afterAll(() => backend.close())

const rows = async <Row = Record<string, number>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * Passed to the device as a function, so that the modules are asked for when a tab is opened. All
 * exports land in one object, where a later module would win over an earlier one with the same
 * name.
 */
const loadTill = async () => ({
  ...(await import('@/pos/completion/submitPayment')),
  ...(await import('@/pos/completion/paymentUnderWay')),
  ...(await import('@/pos/held/heldOrderActions')),
  ...(await import('@/pos/held/heldOrders')),
  ...(await import('@/pos/payouts/payouts')),
  ...(await import('@/pos/refunds/askForRefund')),
  ...(await import('@/pos/refunds/refundCart')),
  ...(await import('@/pos/till/selling/autosave')),
  ...(await import('@/pos/till/selling/saleOperations')),
  ...(await import('@/pos/till/testTill')),
  ...(await import('@/pos/vouchers/applyVoucher')),
  ...(await import('@/terminal/cashup/expectedTenders')),
  ...(await import('@/terminal/cashup/offlineDrawerPayouts')),
  ...(await import('@/pos/vouchers/owedVouchers')),
  ...(await import('@/device/terminalProxy')),
  ...(await import('@/device/terminalAuth')),
})

type Device = ReturnType<typeof newDevice>

/**
 * Used for the first start and for each one after a power cut, so both take the same path of
 * recovery. Autosaving is subscribed before the recovery begins, which leaves no gap in which a
 * change to the cart goes unsaved.
 */
async function openTill({ tenant }: Shop, device: Device) {
  const tab = await device.openTab(loadTill)
  const session = { terminal_id: tenant.terminalId, branch_id: tenant.branchId, customer_id: tenant.id }
  const loyaltySettings = { program_type: 'points_per_rand', points_per_dollar: 1 } as never
  const till = tab.testTill({ session, loyaltySettings })
  const { id, fullName } = tenant.people.branch_manager
  till.change('staff', { activeWaiter: { id, full_name: fullName } })
  till.cart.subscribe(() => tab.autosaveCart(till))
  await tab.run(async () => {
    await tab.recoverAutosavedCart(till)
    await tab.resumePayment(till)
    await tab.printVouchersOfEarlierSales(till)
  })
  return { ...tab, till }
}

async function openMember({ tenant, patron }: Shop) {
  await takeWallets(backend, tenant)
  const [wallet] = await rows<{ id: string }>(
    `with profile as (insert into patron_app_profiles (customer_id, patron_id) values ($1, $2) returning id)
     insert into patron_wallets (customer_id, patron_id) select $1, id from profile returning id`,
    tenant.id,
    patron.id,
  )
  // The opening balance is booked as a transaction, so what was spent can be read back as
  // IN_WALLET less the sum of all transactions: a payment of 205 leaves 99,795, and the difference
  // is 205.
  await rows(
    `insert into patron_wallet_transactions (wallet_id, amount, transaction_type) values ($1, $2, 'topup')`,
    wallet!.id,
    IN_WALLET,
  )
  const [account] = await rows<{ id: string }>(
    'insert into patron_accounts (customer_id, patron_id, account_number, credit_limit) values ($1, $2, $3, 1e6) returning id',
    tenant.id,
    patron.id,
    'A1',
  )
  // The balances are those at the opening. Later payments don't update this object, and `pay` puts
  // the same one on the till each time.
  return {
    selectedPatron: patron,
    patronWallet: {
      id: wallet!.id,
      status: 'active',
      balance: IN_WALLET,
      memberName: null,
      memberPhone: null,
    },
    patronAccount: {
      id: account!.id,
      account_number: 'A1',
      balance: 0,
      credit_limit: 1_000_000,
      status: 'active',
      patronName: null,
    },
  }
}

async function drill(random: Random) {
  const shop = await openShop(backend)
  const { tenant } = shop
  const device = newDevice(backend)
  const identity = await trustDevice(backend, tenant)
  await enterCode(backend, tenant, tenant.people.branch_manager.id)
  const session = { terminal_id: tenant.terminalId, branch_id: tenant.branchId, customer_id: tenant.id }
  localStorage.setItem('terminal_session', JSON.stringify({ ...session, kind: 'pos' }))
  localStorage.setItem('terminal_device_trust', JSON.stringify({ v: 2, ...identity, issuedAt: '2027-01-01' }))
  const member = await openMember(shop)
  const told: string[] = []
  // Replaced by `cutPower`. The helpers read `pos` anew on each use; one that kept the old tab
  // would go on working with a till that was killed.
  let pos = await openTill(shop, device)
  const request = <Name extends ActionName>(name: Name, fields: ActionFields<Name>) =>
    pos.askForBranch(name, tenant.branchId, pos.getTerminalAuth({ evenIfRefused: true }), fields as never)

  const ringUp = () => {
    for (let count = 1 + random.upTo(3); count > 0; count--) {
      const { id, name, price, vat } = random.pick(shop.products)
      pos.till.cart.addToCart({ productId: id, name, price, vatType: vat, quantity: 1 + random.upTo(3) })
    }
    if (random.chance(0.3)) pos.till.cart.setDiscountAmount(5)
  }

  /** Until the cart is paid. A voucher or a wallet that was asked in vain is asked again. */
  async function pay(choice: PaymentChoice) {
    // An empty cart is the sign that it was paid, so a call with nothing in the cart returns at
    // once. Errors are swallowed because the next round tries again, and the limit keeps a payment
    // that can't succeed from looping for ever.
    for (let attempt = 0; attempt < 20; attempt++) {
      if (pos.till.cart.readCart().lines.length === 0) return
      // A total below zero means that the customer gets money back; then the member isn't set
      // here.
      if (pos.till.readTotals().total >= 0) pos.till.change('sale', member)
      await pos.acceptPayment(pos.till, choice).catch(() => {})
    }
    throw new Error(`Never paid: ${JSON.stringify(pos.till.cart.readCart())}`)
  }

  // The old tab is killed before the new one opens on the same device, so the new one has to
  // manage with what the device kept. `pos` changes last.
  async function cutPower() {
    told.push('power cut')
    pos.kill()
    await device.settle()
    pos = await openTill(shop, device)
  }

  // Sorted by time and id, so an index means the same sale as long as the list doesn't change.
  // When fewer than SALES are completed the result can be undefined, which the callers take as
  // nothing to do.
  const sale = async () =>
    (
      await rows<{ id: string }>(
        `select id from sales where branch_id = $1 and payment_status = 'completed' and client_sale_id not like 'refund_%'
     order by created_at, id`,
        tenant.branchId,
      )
    )[random.upTo(SALES)]

  async function takeBack() {
    const sold = await sale()
    if (!sold) return
    const { lines } = await request('read_sale', { saleId: sold.id })
    // Lines below zero are goods that came back in an exchange and can't be returned again. Of 3
    // sold with 1 returned, 2 are left to draw from.
    const left = lines.filter(({ subtotal, quantity, returned }) => subtotal > 0 && quantity > returned)
    if (left.length === 0) return
    const line = random.pick(left)
    const quantity = 1 + random.upTo(line.quantity - line.returned)
    // The id is made once and goes along with each repetition. After an answer that got lost, a
    // new id would ask for a second refund of the same goods.
    const refund = {
      refundId: randomUUID(),
      originalSaleId: sold.id,
      reason: 'Quality issue',
      tender: random.pick(['cash', 'card', 'voucher'] as const),
      lines: [{ saleItemId: line.id, quantity }],
    }
    told.push(`refund ${quantity} ${line.name}, ${refund.tender}`)
    // Set only now, so that reading the sale above still gets its answer. The function draws anew
    // each time it is called, with 'answered' two times in five.
    device.line = () => random.pick(['answered', 'answered', 'unheard', 'late', 'cut'])
    let answer = await pos.askForRefund(pos.till, refund)
    // The power may go before the till knows whether its refund was booked. Such a refund can stay
    // unpaid until the evening, where it is resumed.
    if (random.chance(0.2)) return 'power cut'
    // Repeats only while no answer came. A refusal is an answer, and it fails the drill.
    while (!answer.ok && answer.unanswered) answer = await pos.askForRefund(pos.till, refund)
    if (!answer.ok) throw new Error(answer.error)
    // A voucher refund ends here, without a payment through the cart. Otherwise the returned goods
    // go into the cart, and new goods beside them make it an exchange.
    if (refund.tender === 'voucher' || !pos.takeIntoCart(pos.till, answer)) return
    if (random.chance(0.3)) ringUp()
    if (random.chance(0.2)) return 'power cut'
    // A held order leaves the cart unpaid on purpose; the evening recalls it.
    if (random.chance(0.2)) {
      told.push('hold')
      await pos.holdCurrentOrder(pos.till, 'Later')
      return
    }
    await pay({ paymentMethod: random.pick(['cash', 'card']) })
  }

  async function spendVoucher() {
    const [voucher] = await rows<{ id: string; code: string; balance: number }>(
      `select id, voucher_code as code, remaining_balance as balance from refund_vouchers
       where tenant_id = $1 and status = 'active' order by created_at limit 1`,
      tenant.id,
    )
    // A voucher is only tried on an empty cart, so it doesn't mix with goods left from another
    // step.
    if (!voucher || pos.till.cart.readCart().lines.length > 0) return
    told.push(`spend voucher of R${voucher.balance}`)
    ringUp()
    const { code } = voucher
    const { voucher: shown } = await request('lookup_refund_voucher', { code })
    // From here calls may fail. The lookup above had to come first, as it isn't repeated.
    device.line = () => random.pick(['answered', 'unheard', 'late', 'cut'])
    await pos.applyVoucher(pos.till, { ...voucher, id: shown.id })
    return random.chance(0.3) ? 'power cut' : payOrClear()
  }

  // Also run after each restart, when a recovered cart may still be there. After a clear, `pay`
  // finds the cart empty and returns, or pays what is still in it.
  async function payOrClear() {
    if (random.chance(0.4)) {
      told.push('clear')
      await pos.discardSale(pos.till)
    }
    await pay({ paymentMethod: 'cash' })
  }

  async function voidOne() {
    const sold = await sale()
    if (!sold) return
    told.push('void')
    const allowed = { staffId: tenant.people.branch_manager.id }
    // The backend may refuse, and the drill goes on. `told` therefore notes the attempt and not
    // its success.
    await request('void_sale', { saleId: sold.id, reason: 'Error', allowed }).catch(() => {})
  }

  /** By the reason that was given for each. */
  const paidOut = new Map<string, number>()

  /** Cash leaves the drawer, or what was said of it is corrected or taken back. */
  async function payFromDrawer() {
    device.line = () => random.pick(['answered', 'unheard', 'late', 'cut'])
    const known = await pos.readPayouts(tenant.branchId, tenant.terminalId, pos.payoutDay(pos.till))
    // With no known pay-outs the index finds nothing, and a new one is made instead.
    const wrong = random.chance(0.6) ? known[random.upTo(known.length)] : undefined
    if (wrong && random.chance(0.4)) {
      told.push(`void pay-out of R${wrong.amount}`)
      const take = () => pos.voidDrawerPayout(tenant.branchId, wrong).then(() => true)
      // Asks until the void has gone through. Only then is the amount forgotten, since until then
      // it still counts as paid out.
      while (!(await take().catch(() => false)));
      paidOut.delete(wrong.reason!)
      return
    }
    const [amount, reason] = [1 + random.upTo(500), randomUUID()]
    told.push(wrong ? `correct pay-out of R${wrong.amount} to R${amount}` : `pay out R${amount}`)
    const form = { ...pos.emptyForm('banking'), amount: String(amount), reason }
    // Not repeated and not caught: `savePayout` has to cope with a failing line by itself, and an
    // error from it fails the drill.
    await pos.savePayout(pos.till, form, wrong)
    // A correction brings a new reason, so the old entry must go: R200 corrected to R150 has to
    // count as 150, not 350.
    if (wrong) paidOut.delete(wrong.reason!)
    paidOut.set(reason, amount)
    return random.chance(0.3) ? 'power cut' : undefined
  }

  const answering = () => {
    device.line = () => 'answered'
  }
  // One sale for each way to pay. Draining after each brings them to the backend, where `sale`
  // looks for them.
  for (const paymentMethod of ['cash', 'card', 'wallet', 'account', 'cash']) {
    await pos.run(async () => {
      ringUp()
      await pay({ paymentMethod })
      await pos.drain.drainAll()
    })
  }
  for (let step = 0; step < STEPS; step++) {
    // Doubled entries are drawn twice as often: two in seven for each of them, one in seven for a
    // void.
    const act = random.pick([
      takeBack,
      takeBack,
      spendVoucher,
      spendVoucher,
      voidOne,
      payFromDrawer,
      payFromDrawer,
    ])
    const end = await pos.run<unknown>(act)
    // The line is good again before the device settles and before a restart, so a step's failures
    // don't reach into the next one.
    answering()
    await device.settle()
    if (end === 'power cut') {
      await cutPower()
      await pos.run(payOrClear)
    }
    // Half the time what waits is left in the queue, so later steps also meet work that wasn't
    // sent yet.
    if (random.chance(0.5)) await pos.run(() => pos.drain.drainAll())
  }

  // In the evening everything that waits is brought to its end.
  await pos.run(async () => {
    // The cart has to be empty before an order is recalled, hence a payment first and one after
    // each order.
    await pay({ paymentMethod: 'cash' })
    for (const order of await pos.readOrdersOfBranch(tenant.branchId)) {
      await pos.recallOrder(pos.till, order)
      await pay({ paymentMethod: 'cash' })
    }
    // Payments still in the queue could leave a refund looking unpaid, so they are sent before the
    // refunds are read.
    await pos.drain.drainAll()
    const waiting = await rows<{ id: string }>(
      'select id from refunds where branch_id = $1 and paid_sale_id is null',
      tenant.branchId,
    )
    // Refunds that were booked but never paid out, for instance because the power went first, are
    // taken up again by their id.
    for (const { id: refundId } of waiting) {
      const allowed = { staffId: tenant.people.branch_manager.id }
      pos.takeIntoCart(pos.till, await request('resume_refund', { refundId, allowed }))
      await pay({ paymentMethod: 'cash' })
    }
    // Sends these last payments too, and then prints the vouchers still owed, which the test looks
    // for in `slips`.
    await pos.drain.drainAll()
    await pos.printVouchersOfEarlierSales(pos.till)
  })
  // The window starts long before the drill, so that no pay-out falls outside it.
  const window = { windowStartIso: '2020-01-01T00:00:00Z', terminalId: tenant.terminalId }
  const drawer = await pos.run(() => pos.computeExpectedTendersForCashUpWindow(tenant.branchId, window))
  const leftDrawer = {
    cashier: [...paidOut.values()].reduce((sum, amount) => sum + amount, 0),
    drawer: drawer.drawerPayoutsTotal,
  }
  // What it reads behind would find the backend gone.
  pos.kill()
  return { tenant, member, told, leftDrawer }
}

it.each(SEEDS)('what comes back is paid out once, to where it came from (seed %i)', async (seed) => {
  const { tenant, member, told, leftDrawer } = await drill(randomFrom(seed))
  const story = told.join(', ')

  const [refunds] = await rows(
    `select
       count(*) filter (where paid_sale_id is null)::int as unpaid,
       coalesce(sum(total_amount), 0)::float8 as worth,
       (select coalesce(sum(-item.subtotal) filter (where item.subtotal < 0), 0)::float8 from sale_items as item join sales on sales.id = sale_id
        where branch_id = $1) as returned
     from refunds where branch_id = $1`,
    tenant.branchId,
  )
  // `worth` is compared with itself and only serves as the measure: no refund may be unpaid, and
  // the lines below zero must add up to the same sum. A refund of 95 needs lines of -95.
  expect(refunds, story).toEqual({ unpaid: 0, worth: refunds!.worth, returned: refunds!.worth })
  expect(
    await rows(
      `select order_number, notes from sales where branch_id = $1 and notes ~ 'Amounts differ|given back|paid out before'`,
      tenant.branchId,
    ),
    story,
  ).toEqual([])
  // Goods taken back lower a sale's total but not what can be refunded on it. With a total of 100
  // that includes a line of -30, goods for 130 were sold, and refunds may reach 130.
  expect(
    await rows(
      `select sales.id, total_amount from sales where branch_id = $1 and internal.refunded(id) >
         total_amount - (select coalesce(sum(least(subtotal, 0)), 0) from sale_items where sale_id = sales.id)`,
      tenant.branchId,
    ),
    story,
  ).toEqual([])

  const [booked] = await rows(
    'select coalesce(sum(amount), 0)::float8 as cashier from drawer_payouts where branch_id = $1',
    tenant.branchId,
  )
  // Three counts of the same cash must agree: the cashier's memory, the rows in the backend and
  // the sum that the till works out for its cash-up.
  expect(leftDrawer, story).toEqual({ ...booked, drawer: booked!.cashier })

  // Ends in an open comparison; each use below adds the payment method and closes the bracket.
  const parts = `select coalesce(sum(amount), 0)::float8 from pos_payments join sales on sales.id = sale_id
    where branch_id = $1 and payment_status = 'completed' and pos_payments.payment_method =`
  // Read in pairs, payments against the place where the money lies. Putting 100 on a voucher
  // counts as -100 and spending 30 of it as +30; the negated sum, 70, must be what the vouchers
  // still hold.
  const [money] = await rows(
    `select
       (${parts} 'wallet') as "byWallet",
       (select $2 - sum(amount)::float8 from patron_wallet_transactions where wallet_id = $3) as "fromWallet",
       (${parts} 'account') as "onAccount",
       (select balance::float8 from patron_accounts where id = $4) as owed,
       -(${parts} 'voucher') as "putOnVouchers",
       (select coalesce(sum(remaining_balance), 0)::float8 from refund_vouchers where tenant_id = $5) as "onVouchers"`,
    tenant.branchId,
    IN_WALLET,
    member.patronWallet.id,
    member.patronAccount.id,
    tenant.id,
  )
  // Whole cents keep rounding noise out of the comparison. Adding 0 turns a -0 into 0, which
  // `toEqual` would otherwise tell apart.
  const cents = Object.fromEntries(
    Object.entries(money!).map(([name, amount]) => [name, Math.round(amount * 100) + 0]),
  )
  expect(cents, story).toEqual({
    ...cents,
    fromWallet: cents.byWallet,
    owed: cents.onAccount,
    onVouchers: cents.putOnVouchers,
  })

  // The voucher of a refund can be printed again; of what another had left, nobody but the slip knows the code.
  const remainders = await rows<{ code: string; left: number }>(
    `select voucher_code as code, remaining_balance::float8 as left from refund_vouchers
     where tenant_id = $1 and remaining_balance > 0 and parent_voucher_id is not null`,
    tenant.id,
  )
  // A slip may show more than is left, since part can have been spent after printing, but never
  // less. A voucher without a slip counts as 0 and fails.
  expect(
    remainders.filter(({ code, left }) => left > (slips.get(code) ?? 0)),
    story,
  ).toEqual([])

  // Of each sale that stands the goods that were kept, and the points for them.
  const [kept] = await rows(
    `with kept as (
       select sales.id, sum(quantity - returned) as items, sum(paid) as sold
       from sales cross join internal.refundable_lines(sales.id) as line
       where branch_id = $1 and payment_status = 'completed' and line.subtotal > 0 group by sales.id)
     select
       (select sum($2 - quantity)::float8 from branch_stock where branch_id = $1) as "offTheShelf",
       (select sum(items)::float8 from kept) as items,
       (select loyalty_points::float8 from patrons where id = $3) as points,
       (select sum(loyalty_points_earned - round(loyalty_points_earned * internal.refunded(id) / sold))::float8
        from kept join sales using (id)) as earned`,
    tenant.branchId,
    ON_THE_SHELF,
    member.selectedPatron.id,
  )
  // Of 6 sold with 2 returned, 4 must be gone from the shelf. Points shrink in proportion: 100
  // earned on a sale of 100 of which 25 was refunded leave 75.
  expect(kept, story).toEqual({ ...kept, offTheShelf: kept!.items, points: kept!.earned })

  // The dates reach past today on both sides, so a drill that runs over midnight is still covered.
  const atFault = await rows(
    `select * from internal.sale_figures($1, current_date - 2, current_date + 1)
     where differs_in_goods or differs_in_payments or differs_in_books`,
    tenant.branchId,
  )
  expect(atFault, story).toEqual([])
})
