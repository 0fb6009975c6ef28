/*
 * Plays the cashiers of a drill: they sell, take back, void, pay out and count, and every step is
 * done both in the hand-kept books and against the backend. A sale runs from random lines through
 * the till's own cart code into settle, which checks the totals, enters the receipt in the books
 * and queues the sale at its till. The sales, vouchers, tabs and counted drawers are shared by all
 * tills, so a return or a void can happen at another till than the sale. A shift must be opened
 * before anything is sold in it, and the steps must be awaited one after another.
 */
import { randomUUID } from 'node:crypto'
import { expect } from 'vitest'
import { comboLine } from '@/pos/lines/chosenLine'
import { refundLines } from '@/pos/refunds/refundCart'
import { addLine } from '@/sale/cart/cart'
import type { CartLine } from '@/sale/cart/cartLine'
import { saleTotals } from '@/sale/cart/totals'
import { offlineSaleRecord } from '@/sale/offlineSale'
import { changesSinceRead, newOrder, type OpenOrder, orderAsRead } from '@/sale/openOrder'
import { buildSaleRows } from '@/sale/saleRows'
import type { SaleSnapshot } from '@/sale/saleSnapshot'
import { type PaymentChoice, tenderOf } from '@/sale/tender'
import { resolveRetailPrice } from '@/shared/prices'
import { sastDateString } from '@/shared/tradingDay'
import { asker } from '../../backend/functions/sync-terminal-data/fixtures'
import type { Random } from '../random'
import {
  type Drawer,
  isByCard,
  type Line,
  lineTotal,
  type MonthBooks,
  type Receipt,
  type Tenders,
} from './books'
import type { Day } from './calendar'
import type { Company, Till, Worker } from './company'
import { expectDrawer, keepPayout } from './drawers'
import { GOODS, goodsNames } from './goods'
import { cents, rand } from './money'
import type { Supplier } from './offices'

/**
 * The running tally of one drawer, in cents. It is changed in place by sales, returns, voids and
 * payouts until the drawer is counted.
 */
export interface Shift {
  till: Till
  day: Day
  cashier: Worker
  sessionId: string
  openedAt: string
  float: number
  /**
   * Without the float, and less what was paid out or given back, so it can fall below zero: a
   * payout of 5000 before the first sale makes it -5000.
   */
  cash: number
  /**
   * With the tips that were typed with a card.
   */
  card: number
  /**
   * Slips that give money back count too; a void takes its slip off again while the drawer is
   * uncounted.
   */
  sales: number
  /**
   * Already taken off the cash, so it must not be subtracted a second time.
   */
  paidOut: number
  /** For sales whose own drawer had been counted. */
  handedBack: number
  isCounted: boolean
}

/** A receipt as its till knows it. */
interface Sold {
  /**
   * The same object that the books keep, so a void or a returned line shows here at once.
   */
  receipt: Receipt
  shift: Shift
  soldOn: Day
  /** The backend's, once it has heard of the sale. */
  id: string | null
  /** One for each whole rand that a member has spent. */
  points: number
  /**
   * What returns have left of the points. A void takes away this much.
   */
  pointsLeft: number
  refunded: number
  /**
   * Also set where a debtor paid like anybody else because the till had no line; giveBack then
   * finds no account tender and leaves his debt alone.
   */
  debtorId: string | undefined
}

/**
 * Worth its amount in cents. Once used it is gone, and any rest lives on under a new code.
 */
interface Voucher {
  code: string
  amount: number
}

/** A member of the loyalty programme with money in his app. */
export interface Member {
  id: string
  profile: string
  name: string
  points: number
  wallet: number
}

export interface Debtor {
  id: string
  name: string
  owes: number
}

/**
 * By product id, with prices in rand as the till last read them.
 */
type Catalogue = Map<string, { price: number; vatType: string | null }>

export type Cashiers = ReturnType<typeof newCashiers>

/** What happens at the tills. One without a line keeps all of it for later, in its order. */
export function newCashiers(
  company: Company,
  books: MonthBooks,
  { debtors, member }: { debtors: Debtor[]; member: Member },
  random: Random,
) {
  // In the order of selling. Voided sales stay in it and are told by their receipt.
  const sold: Sold[] = []
  const vouchers: Voucher[] = []
  // The lines wait here as the books write them; nothing is booked until the guests pay.
  const tabs: { store: Till['store']; id: string; lines: Line[] }[] = []
  /** Counted and not banked yet. */
  const drawers: Drawer[] = []
  // Holds a drawer as soon as it is counted, while the list above gets it only when the backend
  // has accepted the closure.
  const counts: Drawer[] = []
  // A till without a line sells from the catalogue of its last opening with one, so each till must
  // have been opened online at least once.
  const catalogues = new Map<Till, Catalogue>()

  /** Of a till that tells of an earlier day. */
  let earlier: number | null = null
  const now = () => new Date(earlier ?? Date.now())
  // The pretended time stands still until the next call, and null brings back the clock. Hour 9
  // means 09:00 at +02:00, which is 07:00 UTC.
  const pretend = (day: Day | null, hour = 0) => {
    earlier = day && Date.parse(`${day}T00:00:00+02:00`) + hour * 3_600_000
  }

  // Sends whatever waits at the till, oldest first, and does nothing but queue while it is
  // offline. An entry leaves the queue only after it has succeeded, so a failed one is tried again
  // first. Two calls for one till must not overlap, or both would send the same entry.
  async function tell(till: Till, send: () => Promise<void>): Promise<void> {
    till.waiting.push(send)
    while (till.isOnline && till.waiting.length > 0) {
      await till.waiting[0]!()
      till.waiting.shift()
    }
  }

  /** Gives the receipts that the backend has heard of only now. */
  async function flush(till: Till): Promise<Receipt[]> {
    // Listed before sending, because each sale gets its id on the way. The till must be online by
    // now, else these receipts are still unheard of.
    const unheard = sold.filter((sale) => sale.shift.till === till && !sale.id)
    await tell(till, async () => {})
    return unheard.map(({ receipt }) => receipt)
  }

  async function openShift(till: Till, day: Day, cashier: Worker): Promise<Shift> {
    const float = 10_000 * random.upTo(8)
    const sessionId = `offline_sess_${randomUUID()}`
    // Put together now and not inside the queued step, so a late delivery still tells the time of
    // the real opening.
    const opening = {
      userId: cashier.id,
      amount: rand(float),
      tradingDate: day,
      clientSessionId: sessionId,
      openedAt: now().toISOString(),
    }
    // Staff and prices need an answer at once, so they are read only with a line.
    if (till.isOnline) {
      const { staff } = await till.ask('lookup_waiter_by_code', { code: cashier.code! })
      expect(staff?.id).toBe(cashier.id)
      const { branchProducts, products } = await till.ask('fetch_pos_catalog', {})
      const prices = products.map((product) => {
        const own = branchProducts.find(({ product_id }) => product_id === product.id)
        return [
          product.id,
          { price: resolveRetailPrice(product, own?.price), vatType: product.vat_type },
        ] as const
      })
      catalogues.set(till, new Map(prices))
    }
    // Queued before any sale of the shift, so the backend knows the session when the first of them
    // arrives.
    await tell(till, async () =>
      expect(await till.ask('open_terminal_float', opening)).toMatchObject({ ok: true }),
    )
    return {
      till,
      day,
      cashier,
      sessionId,
      openedAt: opening.openedAt,
      float,
      cash: 0,
      card: 0,
      sales: 0,
      paidOut: 0,
      handedBack: 0,
      isCounted: false,
    }
  }

  /** Sends a sale as its till makes it. */
  async function send(
    shift: Shift,
    snapshot: Pick<SaleSnapshot, 'cart' | 'totals'> & Partial<SaleSnapshot>,
    choice: PaymentChoice,
    heard: (saleId: string) => void,
  ) {
    const { till, cashier, sessionId } = shift
    const { branchId } = till.store
    // The defaults of a plain takeaway sale. The snapshot is spread last, so an id that a charge
    // or voucher has already named replaces the new one.
    const whole: SaleSnapshot = {
      clientSaleId: newClientSaleId(),
      cashSessionId: sessionId,
      discountReason: snapshot.totals.discountAmount ? 'Regular' : null,
      selectedTable: null,
      orderType: 'takeaway',
      selectedPatron: null,
      patronAccount: null,
      priceLevel: null,
      activeWaiter: { id: cashier.id, full_name: cashier.fullName },
      loyaltySettings: null,
      session: { terminal_id: till.terminalId, branch_id: branchId, customer_id: company.id },
      ...snapshot,
    }
    const tender = tenderOf(whole.totals, choice, whole.cart)
    const rows = buildSaleRows({
      snapshot: whole,
      tender,
      userId: cashier.id,
      orderNumber: null,
      isSandbox: false,
    })
    // Made at the moment of the sale, so its time and contents stay the same however long it
    // waits.
    const item = offlineSaleRecord(rows, whole, { orderNumber: null, queuedAt: now() })
    // The caller learns the id only when the backend has taken the sale as a new one; until then
    // the sale can't be returned or voided.
    await tell(till, async () => {
      const answer = await till.ask('sync_sale', { item })
      expect(answer).toMatchObject({ ok: true, duplicate: false, warning: null })
      heard(answer.saleId!)
    })
  }

  const newClientSaleId = () => `pos_${now().getTime()}_${randomUUID().slice(0, 8)}`

  // Pieces come in whole thousands, all else in any number of thousandths. Gives nothing where no
  // goods were drawn or the shelf is too short.
  function fill(store: Till['store']): Line[] {
    const lines = goodsNames.flatMap((name) => {
      const amount = GOODS[name].unit === 'each' ? 1000 * (1 + random.upTo(3)) : 50 + random.upTo(2000)
      return random.chance(0.3) ? [{ name, amount, price: company.prices[store.name][name] }] : []
    })
    // The books want more on the shelf than is taken, so it never sells out; takeParts divides by
    // what is there.
    return lines.length > 0 && books.has(store.name, lines) ? lines : []
  }

  function cartOf(till: Till, lines: readonly Line[]): CartLine[] {
    let cart: CartLine[] = []
    for (const [at, { name, amount, price }] of lines.entries()) {
      const productId = company.products[name]
      const known = catalogues.get(till)!.get(productId)!
      // A wrong price is caught here by name, before it hides in a total.
      expect(cents(known.price), `${name} at ${till.name}`).toBe(price)
      cart = addLine(cart, { key: String(at), productId, name, ...known, quantity: amount / 1000 })
    }
    return cart
  }

  async function sell(shift: Shift): Promise<void> {
    const lines = fill(shift.till.store)
    if (lines.length > 0) await settle(shift, lines, cartOf(shift.till, lines))
  }

  /** The burger has the price of the whole, and the cola comes along. */
  async function sellLunch(shift: Shift): Promise<void> {
    const { products, lunch } = company
    const amount = 1000 * (1 + random.upTo(3))
    const lines: Line[] = [
      { name: 'Burger', amount, price: cents(lunch.price) },
      { name: 'Cola', amount, price: 0 },
    ]
    // Asked for both goods together, with the burger broken down into its ingredients.
    if (!books.has(shift.till.store.name, lines)) return
    const picks = lines.map(({ name }) => ({
      ...{ groupId: name, groupName: name, productId: products[name], productName: name, priceAdjustment: 0 },
    }))
    // The till has one line for the lunch where the books have two, because two kinds of goods
    // leave the shelf.
    const line = { ...comboLine(lunch, picks), key: randomUUID(), quantity: amount / 1000 }
    await settle(shift, lines, addLine([], line))
    // The last sale is this lunch only if no other was settled meanwhile.
    sold.at(-1)!.receipt.isLunch = true
  }

  /** Guests order at one till, and stay. */
  async function openTab({ till, cashier }: Shift): Promise<void> {
    const lines = fill(till.store)
    if (lines.length === 0 || !till.isOnline) return
    const order = newOrder()
    // The backend keeps these lines, so they get keys of their own in place of the positions that
    // cartOf gives.
    const cart = cartOf(till, lines).map((line) => ({ ...line, key: randomUUID() }))
    const saved = await till.ask('save_order', {
      id: order.request.id,
      revision: 1,
      header: { order_type: 'dine-in', waiter_id: cashier.id, customer_name: `Tab ${tabs.length}` },
      lines: changesSinceRead(cart, order),
      send: cart.map(({ key }) => key),
    })
    expect(saved).toMatchObject({ ok: true })
    tabs.push({ store: till.store, id: saved.order!.sale.id, lines })
  }

  /** They pay at any other. */
  async function payTab(shift: Shift): Promise<void> {
    const { till } = shift
    const tab = tabs.find(({ store }) => store === till.store)
    if (!tab || !till.isOnline) return
    // Taken off the list before the first await, so that no second till can pick it.
    tabs.splice(tabs.indexOf(tab), 1)
    const { order } = await till.ask('read_order', { orderId: tab.id })
    const openOrder = orderAsRead(order!)
    // The till charges for what the backend has kept, and the books for what was ordered; settle
    // finds out if they differ.
    await settle(shift, tab.lines, openOrder.lines, openOrder)
  }

  // Charges and vouchers are settled with the backend first, since they need its answer. Then the
  // receipt goes into the books and the drawer, and the sale into the queue, where it may wait.
  async function settle(shift: Shift, lines: Line[], cart: CartLine[], openOrder?: OpenOrder): Promise<void> {
    const { till } = shift
    const { store } = till
    const goods = lines.reduce((sum, line) => sum + lineTotal(line), 0)
    // A tenth, rounded down: goods of 1999 get 199 off and cost 1800.
    const discount = random.chance(0.15) ? Math.floor(goods / 10) : 0
    const total = goods - discount
    const totals = saleTotals(
      cart,
      { tipAmount: 0, loyaltyDiscount: 0, discountAmount: rand(discount) },
      company.vatRates[till.store.name],
    )
    expect(cents(totals.total)).toBe(total)
    const taxed = lines.reduce(
      (sum, line) => sum + (company.vatOf(store.name, line.name) ? lineTotal(line) : 0),
      0,
    )
    // The till's own figure is checked and then entered in the books. Taxed goods of 11500 with
    // 1150 off cost 10350, of which 10350 * 15 / 115 = 1350 is tax.
    const vat = cents(totals.taxAmount)
    // The discount is shared out among the goods, to a cent for each.
    expect(Math.abs(vat - (taxed * (total / goods) * 15) / 115)).toBeLessThan(discount ? 1.5 : 0.51)

    // The id is chosen this early because a charge or a redemption names the sale before it is
    // sent.
    const snapshot: Parameters<typeof send>[1] = {
      ...{ cart, totals, openOrder, clientSaleId: newClientSaleId() },
    }
    const choice: PaymentChoice = { paymentMethod: random.pick(['cash', 'cash', 'card', 'card', 'eft']) }
    const tenders: Tenders = {}
    // What the chosen method still has to cover.
    let left = total
    const debtor = random.chance(0.1) ? random.pick(debtors) : undefined
    const isMember = !debtor && random.chance(0.2)
    if (isMember) {
      snapshot.selectedPatron = { id: member.id, name: member.name }
      snapshot.loyaltySettings = { program_type: 'points_per_rand', points_per_dollar: 1 } as never
    }
    const voucher = random.chance(0.5) ? vouchers[0] : undefined
    // The account, the voucher and the wallet all need a line. Without one the customer pays by
    // the method drawn above, or by cash and card together.
    if (debtor && till.isOnline) {
      await charge(till, debtor, total, snapshot.clientSaleId!)
      snapshot.selectedPatron = { id: debtor.id, name: debtor.name, source: 'fin_customer' }
      choice.paymentMethod = 'account'
    } else if (voucher && till.isOnline) {
      // A voucher of 5000 on a sale of 3200 gives 3200 and leaves nothing to pay; one of 2000
      // leaves 1200 for the other method.
      const amount = Math.min(voucher.amount, total)
      snapshot.voucher = await redeem(till, voucher, amount, snapshot.clientSaleId!)
      choice.voucherAmount = rand(amount)
      tenders.voucher = amount
      left -= amount
    } else if (isMember && till.isOnline && member.wallet >= total && random.chance(0.5)) {
      const charge = {
        patronId: member.id,
        amount: rand(total),
        clientChargeId: `wal_${snapshot.clientSaleId}`,
        saleClientId: snapshot.clientSaleId,
      }
      const answer = await till.ask('charge_patron_wallet', charge)
      expect(answer, JSON.stringify(answer)).toMatchObject({ ok: true })
      member.wallet -= total
      choice.paymentMethod = 'wallet'
    } else if (random.chance(0.15)) {
      // The card takes what rounding leaves: 1000 is split into 333 and 667.
      tenders.cash = Math.floor(total / 3)
      tenders.card = total - tenders.cash
      Object.assign(choice, { splitCash: rand(tenders.cash), splitCard: rand(tenders.card) })
      left = 0
    }
    // The cast only quiets the type: the key is whichever method was chosen, account and wallet
    // included.
    if (left > 0) tenders[choice.paymentMethod as 'cash'] = left
    const tip = (tenders.cash || tenders.card) && random.chance(0.2) ? 500 + random.upTo(3000) : 0
    if (tip > 0) choice.tipAmount = rand(tip)
    // After midnight it is another day, whatever day the drawer is of.
    const soldOn = sastDateString(now()) as Day
    const receipt = books.sell({
      store: store.name,
      day: soldOn,
      cashierId: shift.cashier.id,
      ...{ vat, discount, tip, tenders, lines },
    })
    // Whole rands only, so 3199 cents earn 31 points, however they were paid.
    const points = isMember ? Math.floor(total / 100) : 0
    const sale: Sold = {
      receipt,
      shift,
      soldOn,
      id: null,
      points,
      pointsLeft: points,
      refunded: 0,
      debtorId: debtor?.id,
    }
    // Recorded before it is sent, so flush can find it while it waits.
    sold.push(sale)
    member.points += points
    take(shift, receipt)
    await send(shift, snapshot, choice, (id) => {
      sale.id = id
    })
  }

  /** Into the drawer, and onto the card machine. */
  function take(shift: Shift, { tenders, tip }: Receipt) {
    shift.sales++
    shift.cash += tenders.cash ?? 0
    // A tip beside cash alone stays out of the drawer and off the card machine. Slips that give
    // money back have tenders below zero and lower both.
    shift.card += (tenders.card ?? 0) + (isByCard(tenders) ? tip : 0)
  }

  async function charge(till: Till, debtor: Debtor, amount: number, clientSaleId: string) {
    const answer = await till.ask('charge_patron_account', {
      accountId: `fc:${debtor.id}`,
      amount: rand(amount),
      clientChargeId: `chg_${clientSaleId}`,
      saleClientId: clientSaleId,
    })
    expect(answer, JSON.stringify(answer)).toMatchObject({ ok: true })
    // Only after the backend has agreed, so that a refused charge leaves no debt.
    debtor.owes += amount
  }

  async function redeem(till: Till, slip: Voucher, amount: number, saleClientId: string) {
    const shown = await till.ask('lookup_refund_voucher', { code: slip.code })
    expect(shown, slip.code).toMatchObject({ ok: true })
    const { voucher } = shown
    // The balance must be what earlier redemptions have left, by the drill's own count.
    expect(cents(voucher.remaining_balance)).toBe(slip.amount)
    const redemptionId = randomUUID()
    const answer = await till.ask('redeem_refund_voucher', {
      voucherId: voucher.id,
      redemptionId,
      amountToApply: rand(amount),
      saleClientId,
      createRemainder: true,
    })
    expect(answer).toMatchObject({ ok: true, amountApplied: rand(amount) })
    vouchers.splice(vouchers.indexOf(slip), 1)
    const rest = answer.remainderVoucher
    expect(cents(rest?.original_amount)).toBe(slip.amount - amount)
    // Of 5000 with 3200 used, 1800 goes on as a voucher with its own code, at the end of the list.
    if (rest) vouchers.push({ code: rest.voucher_code, amount: slip.amount - amount })
    return {
      redemptionId,
      voucherId: voucher.id,
      code: slip.code,
      amount: rand(amount),
      left: rand(slip.amount - amount),
      isAnswered: true,
      remainder: null,
    }
  }

  // Takes amounts below zero, as on a slip that gives money back: an account of -500 lowers the
  // debt by 500, and a wallet of -500 fills it by 500.
  function giveBack({ debtorId }: Sold, { account = 0, wallet = 0 }: Tenders) {
    const debtor = debtors.find(({ id }) => id === debtorId)
    if (debtor) debtor.owes += account
    member.wallet -= wallet
  }

  /** A customer brings back one of what he has bought, or all of a line. */
  async function takeBack(shift: Shift): Promise<void> {
    const { till, cashier, day } = shift
    // Only sales that the backend knows, from any till of this store.
    const wanted = sold.filter(
      ({ receipt, id }) => id && receipt.store === till.store.name && receipt.total > 0,
    )
    const sale = random.pick(wanted)
    // The price of a lunch stands on its burger.
    const line = sale && (sale.receipt.isLunch ? sale.receipt.lines[0] : random.pick(sale.receipt.lines))
    const { receipt, id: originalSaleId } = sale ?? {}
    // A line comes back once at most, and a sale paid with a voucher not at all.
    if (!line || !receipt || receipt.isVoid || line.back > 0 || !till.isOnline || receipt.tenders.voucher)
      return
    // One piece or the whole line; goods by weight or volume come back whole.
    const amount = GOODS[line.name].unit === 'each' ? random.pick([1000, line.amount]) : line.amount
    const saleId = originalSaleId!
    const { lines } = await till.ask('read_sale', { saleId })
    // The backend knows a lunch as one line under its own name, not by its burger.
    const item = lines.find(({ product_id, name }) =>
      receipt.isLunch ? name === company.lunch.name : product_id === company.products[line.name],
    )!
    const tender = random.pick(['cash', 'card', 'voucher'] as const)
    const { data: answer } = await till.store.manager.client!.functions.invoke('process-pos-refund', {
      body: {
        refundId: randomUUID(),
        branchId: till.store.branchId,
        originalSaleId: saleId,
        reason: 'Quality issue',
        tender,
        lines: [{ saleItemId: item.id, quantity: amount / 1000 }],
      },
    })
    expect(answer).toMatchObject({ ok: true })
    if (receipt.isLunch) {
      const [, cola] = receipt.lines
      // The cola can go back to the shelf at its share of the cost: one of two that cost 1200
      // returns 600. The burger can't, which books.takeBack sees to.
      books.restock(receipt.store, 'Cola', amount, (cola!.cost * amount) / cola!.amount)
    }
    // What he has paid for it: less his discount, of which each line bears its share.
    const paid = (line.total * (receipt.total / (receipt.total + receipt.discount)) * amount) / line.amount
    const worth = cents(answer.totalAmount)
    expect(Math.abs(worth - paid), 'what a refund is worth').toBeLessThan(receipt.discount ? 1.5 : 0.51)
    const rate = company.vatOf(receipt.store, line.name)
    const vat = Math.round((worth * rate) / (100 + rate))
    // What was charged goes back to where it came from, whatever is asked for.
    const charged = (['account', 'wallet'] as const).find((method) => receipt.tenders[method])
    const tenders: Tenders = { [charged ?? tender]: -worth }
    giveBack(sale!, tenders)
    // Together they lose as much of the points as came back of the money.
    sale!.refunded += worth
    // Worked out anew from all that came back, so rounding doesn't pile up over several returns.
    // With 90 points on 9000 and 1800 refunded, 90 - 18 = 72 are left.
    const left = sale!.points - Math.round((sale!.points * sale!.refunded) / receipt.total)
    member.points += left - sale!.pointsLeft
    sale!.pointsLeft = left
    const refund = { store: till.store.name, day, total: -worth, vat: -vat, discount: 0, tip: 0, tenders }
    // A voucher touches no drawer and makes no sale at the till, so the slip goes into the books
    // alone. Money that was charged has gone back there, and then no voucher is kept.
    if (tender === 'voucher') {
      books.note(books.takeBack(receipt, line, amount, { ...refund, cashierId: till.store.manager.id }))
      if (!charged) vouchers.push({ code: answer.voucher.code, amount: worth })
      return
    }
    // Goods are exchanged only where the money doesn't return to an account or a wallet.
    const taken = charged || receipt.isLunch || random.chance(0.5) ? [] : fill(till.store)
    let cart = cartOf(till, taken)
    for (const back of refundLines(answer)) cart = addLine(cart, { ...back, key: randomUUID() })
    const totals = saleTotals(
      cart,
      { tipAmount: 0, loyaltyDiscount: 0, discountAmount: 0 },
      company.vatRates[till.store.name],
    )
    const slip = books.takeBack(receipt, line, amount, { ...refund, cashierId: cashier.id }, taken)
    if (taken.length > 0) {
      // He pays what the new goods cost more, or gets the rest.
      const exact = slip.lines.reduce(
        (sum, each) => sum + (company.vatOf(receipt.store, each.name) ? each.total : 0),
        0,
      )
      expect(cents(totals.total)).toBe(slip.total)
      expect(Math.abs(cents(totals.taxAmount) - (exact * 15) / 115)).toBeLessThan(1.01)
    }
    // The tender is the balance of both sides: new goods of 5000 against 1800 bring in 3200, and
    // with none 1800 goes out.
    books.note({ ...slip, vat: cents(totals.taxAmount), tenders: { [charged ?? tender]: slip.total } })
    take(shift, books.receipts.at(-1)!)
    // The slip isn't added to the sold ones, so it can't be returned or voided itself.
    await send(shift, { cart, totals }, { paymentMethod: tender }, () => {})
  }

  /** Nothing of it was meant. Gives the day that has changed where it was over. */
  async function voidSale(shift: Shift): Promise<Day | null> {
    const { store } = shift.till
    const wrong = random.pick(
      sold.filter(({ id, receipt }) => {
        // A sale with any line returned is left alone, since books.void puts all of its goods
        // back.
        const isWhole = !receipt.isVoid && receipt.lines.every(({ back }) => back === 0)
        return id && isWhole && receipt.store === store.name && !receipt.tenders.voucher
      }),
    )
    if (!wrong) return null
    const { receipt, id, shift: own } = wrong
    const ask = asker(store.manager.client!, { branchId: store.branchId })
    const request = { saleId: id!, reason: 'Rung up twice', allowed: {} }
    expect(await ask('void_sale', request)).toMatchObject({ ok: true })
    books.void(receipt, own.isCounted)
    const { cash = 0, card = 0, account = 0, wallet = 0 } = receipt.tenders
    // A counted drawer can't change any more, so the cash comes out of the one that is open now,
    // where it will be missing at the count. Otherwise the sale's own drawer forgets it.
    if (own.isCounted) shift.handedBack += cash
    else {
      own.cash -= cash
      own.card -= card + (isByCard(receipt.tenders) ? receipt.tip : 0)
      own.sales--
    }
    // The tenders were above zero at the sale, so they are turned round for giveBack.
    giveBack(wrong, { account: -account, wallet: -wallet })
    member.points -= wrong.pointsLeft
    return own.isCounted ? receipt.day : null
  }

  async function payOut(shift: Shift, kind: 'petty' | 'supplier' | 'banking', supplier: Supplier) {
    const { till, day } = shift
    const amount = 100 * (1 + random.upTo(80))
    // Nobody can pay out more than the float and the takings together.
    if (shift.float + shift.cash < amount) return
    const { expenses } = till.isOnline ? await till.ask('list_payout_accounts', {}) : { expenses: [] }
    // Offline there is no list of accounts, so petty cash is sent without one and booked to 6800
    // below.
    const account = expenses.find(({ account_code }) => account_code === '6500')
    shift.cash -= amount
    shift.paidOut += amount
    const payout = {
      p_terminal_id: till.terminalId,
      p_branch_id: till.store.branchId,
      p_trading_date: day,
      p_kind: kind,
      p_amount: rand(amount),
      p_reason: 'Needed at once',
      p_supplier_id: kind === 'supplier' ? supplier.id : null,
      p_expense_account_id: kind === 'petty' ? account?.id : null,
      p_client_payout_id: `offline_po_${randomUUID()}`,
      p_made_at: now().toISOString(),
    }
    await keepPayout(payout)
    await tell(till, async () =>
      expect(await till.ask('register_drawer_payout', { payout })).toMatchObject({
        ok: true,
      }),
    )
    const spentOn = { petty: account ? '6500' : '6800', supplier: '2100', banking: '1100' }[kind]
    // Cash handed to a supplier lowers what is owed to him, just as the posting to 2100 does.
    if (kind === 'supplier') supplier.owed -= amount
    if (kind === 'banking') books.statement.push({ day, text: 'Cash drop', amount })
    books.post({ 1010: -amount, [spentOn]: amount })
  }

  async function count(shift: Shift) {
    const { till, float, cash, card } = shift
    const expected = float + cash
    // With a float of 20000, takings of 35000, 5000 handed back and 1000 short, 55000 is expected
    // and 49000 counted. A drawer never holds less than nothing.
    const counted = Math.max(0, expected - shift.handedBack + random.pick([0, 0, 0, -1000, 550]))
    // From here on a void of these sales is charged to the drawer of whoever voids them.
    shift.isCounted = true
    if (till.isOnline) await expectDrawer(shift, expected)
    const item = {
      client_closure_id: `tsc_${randomUUID()}`,
      branch_id: till.store.branchId,
      terminal_id: till.terminalId,
      trading_date: shift.day,
      closed_by: shift.cashier.id,
      closed_at: now().toISOString(),
      cash_session_id: shift.sessionId,
      opening_float: rand(float),
      cash_expected: rand(expected),
      cash_counted: rand(counted),
      cash_variance: rand(counted - expected),
      card_expected: rand(card),
      card_counted: rand(card),
      card_variance: 0,
      transaction_count: shift.sales,
      drawer_payouts_total: rand(shift.paidOut),
    }
    const drawer = { store: till.store.name, day: shift.day, float, expected, counted, card }
    counts.push(drawer)
    // The drawer is ready for banking only when its closure has arrived, which for a till without
    // a line can be days later.
    await tell(till, async () => {
      expect(await till.ask('sync_terminal_shift_close', { item })).toMatchObject({ ok: true })
      drawers.push(drawer)
    })
  }

  return {
    sold,
    vouchers,
    drawers,
    counted: counts,
    tell,
    pretend,
    flush,
    openShift,
    sell,
    sellLunch,
    openTab,
    payTab,
    takeBack,
    voidSale,
    payOut,
    count,
  }
}
