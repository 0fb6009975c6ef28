/*
 * Does the back-office work of a simulated trading month: each step goes through the backend or
 * the app's own desk functions, and its expected effect is then repeated in an in-memory ledger.
 * The methods returned by `newOffices` share the company, the books and the caller's debtor and
 * supplier lists, which they change in place. Money is kept in cents and goods in thousandths of a
 * unit, converted by `rand` and by dividing by 1000. Apart from the stock-take, the books change
 * only after the backend has accepted a step, so a failed call throws first. Partners must be
 * added before a method picks one.
 */
import { randomUUID } from 'node:crypto'
import { expect } from 'vitest'
import { createCreditNote, postCreditNote } from '@/finance/debtors/creditNotes'
import { linesQuery, saveCount } from '@/inventory/stocktakes/countLines'
import { createStocktake, postStocktake } from '@/inventory/stocktakes/stocktakes'
import {
  addToTransfer,
  createTransfer,
  dispatchTransfer,
  receiveTransfer,
  transferLinesQuery,
} from '@/inventory/transfers/transfers'
import { recordStockAdjustment } from '@/inventory/waste/adjustments'
import { newDocumentLine } from '@/sales-documents/lines/documentLines'
import { convertQuoteToSalesOrder, createQuote, markQuote } from '@/sales-documents/quotes/quotes'
import { timeDocumentNumber } from '@/shared/ids'
import { sastDateString } from '@/shared/tradingDay'
import { asker } from '../../backend/functions/sync-terminal-data/fixtures'
import type { Client } from '../../backend/testing'
import type { Random } from '../random'
import type { MonthBooks } from './books'
import type { Day } from './calendar'
import type { Debtor, Member } from './cashiers'
import type { Company, Store, Worker } from './company'
import { desk } from './desk'
import { GOODS, type GoodsName, goodsNames, type StoreName } from './goods'
import { cents, rand } from './money'

/**
 * Running state that the methods below change in place. `owed` includes VAT and driving fees,
 * `delivered` does not, and `deliveries` is emptied when an invoice is captured.
 */
export interface Supplier {
  id: string
  name: string
  /** By the invoices that he has sent. */
  owed: number
  /** In all, without VAT. */
  delivered: number
  /** Delivered, and not invoiced yet. */
  deliveries: {
    /**
     * The id of the goods voucher, by which a delivery is later cancelled or put on an invoice.
     */
    id: string
    store: StoreName
    goods: { name: GoodsName; amount: number; cost: number }[]
    worth: number
    vat: number
  }[]
}

/**
 * Keeps worth, VAT and cost as they were when the invoice was made, so that a credit note takes
 * back the same figures even if the price has changed since.
 */
interface Invoice {
  id: string
  store: StoreName
  debtor: Debtor
  lines: { name: GoodsName; amount: number; worth: number; vat: number; cost: number }[]
}

/**
 * Wraps values as a new record under a fresh id. `values` and `changes` are the same object, and
 * `seen` is empty because there is no earlier state to compare with.
 */
const change = <Values extends object>(values: Values) => ({
  id: randomUUID(),
  isNew: true,
  values,
  changes: values,
  seen: {},
})

/**
 * Goods with a recipe are left out, so only what lies on a shelf itself is delivered, wasted,
 * transferred or sold to clients from here.
 */
export const shelved = goodsNames.filter((name) => !GOODS[name].recipe)

/** What is done at desks, by the store's manager or in the head office. */
export function newOffices(
  company: Company,
  books: MonthBooks,
  { debtors, suppliers }: { debtors: Debtor[]; suppliers: Supplier[] },
  random: Random,
) {
  const { id: tenantId, bookId, products, bookkeeper } = company
  const atDesk = ({ manager, branchId }: Store) => asker(manager.client!, { branchId })
  // The shared `desk` object holds one client at a time. Methods that call the app's own
  // functions, which take no client as an argument, set it first; it stays until the next call
  // replaces it, so two such methods must not run side by side.
  const sits = (client: Client) => {
    desk.backendClient = client
  }

  // A queue, oldest first: `supplyClient` adds to its end and `creditClient` takes from its front,
  // so an invoice is credited once at most.
  const invoices: Invoice[] = []
  /** What clients have paid there, and the bank has yet to get. */
  const atOffice = { card: 0, eft: 0 }

  // Adds the partners to the arrays that the caller passed in, with the ids the backend gave them.
  // Until this has run, `random.pick` has no debtor or supplier to choose from.
  async function addPartners() {
    for (const name of ['Guest house', 'School']) {
      const { data } = await bookkeeper
        .from('fin_customers')
        .insert({ tenant_id: tenantId, customer_id: tenantId, name, credit_limit: 1_000_000 })
        .select('id')
        .single()
        .throwOnError()
      debtors.push({ id: data.id, name, owes: 0 })
    }
    for (const name of ['Dairy and bakery', 'Butcher']) {
      const { data } = await bookkeeper
        .from('fin_suppliers')
        .insert({ tenant_id: tenantId, book_id: bookId, name })
        .select('id')
        .single()
        .throwOnError()
      suppliers.push({ id: data.id, name, owed: 0, delivered: 0, deliveries: [] })
    }
  }

  // Changes the price in this one branch. `company.prices` has to follow, since `supplyClient`
  // works out its quotes and the expected totals from it.
  async function changePrice(store: Store, name: GoodsName, price: number) {
    const change = { branch_id: store.branchId, price: rand(price) }
    await company.owner
      .rpc('change_listings', { _product_id: products[name], _changes: [change] })
      .throwOnError()
    company.prices[store.name][name] = price
  }

  /** What he has done keeps his name, and his code opens no till. */
  async function dismiss(store: Store, at: number) {
    // `pop` runs before `splice`, so the last cashier moves into the gap and the others keep their
    // places. With A, B, C and `at` 1, C is popped, B is taken out and A, C remain. `at` must lie
    // before the last place, or nothing is left there to remove.
    const [gone] = store.cashiers.splice(at, 1, store.cashiers.pop()!) as [Worker]
    const { data } = await company.owner.functions.invoke('delete-user', { body: { userId: gone.id } })
    expect(data).toMatchObject({ ok: true })
    const { staff } = await store.tills[0]!.ask('lookup_waiter_by_code', { code: gone.code! })
    expect(staff).toBeNull()
  }

  /** The wrong crates: the driver takes all of them back. */
  async function cancelDelivery(supplier: Supplier) {
    const wrong = supplier.deliveries.at(-1)
    // Only the latest delivery without an invoice can go back, and only while its goods are still
    // in the store: once some have been used, the stock could not give up the full amounts.
    const isThere = wrong?.goods.every(({ name, amount }) => books.has(wrong.store, [{ name, amount }]))
    if (!wrong || !isThere) return
    const { client } = company.stores[wrong.store].manager
    await client!
      .from('grv_headers')
      .update({ status: 'cancelled' })
      .eq('id', wrong.id)
      .select()
      .single()
      .throwOnError()
    supplier.deliveries.pop()
    supplier.delivered -= wrong.worth
    // Negative amounts at the same costs undo the delivery through the same method that booked it.
    books.deliver(
      wrong.store,
      wrong.goods.map((goods) => ({ ...goods, amount: -goods.amount })),
    )
  }

  /** A member has sent money for his app. */
  async function loadWallet(member: Member) {
    // In cents, like the other amounts here. It raises the member's wallet, the transfers awaiting
    // the bank and both sides of the ledger entry alike.
    const amount = 250_000
    await company.owner
      .rpc('admin_load_patron_wallet_credit', {
        _customer_id: tenantId,
        _profile_id: member.profile,
        _amount: rand(amount),
        _reason: 'Sent by transfer',
        _idempotency_key: randomUUID(),
        _reference: 'EFT',
      })
      .throwOnError()
    member.wallet += amount
    atOffice.eft += amount
    books.post({ 1150: amount, 2320: -amount })
  }

  /** A day that is over shows what has changed in it since. */
  async function amendDay({ manager, branchId }: Store, day: Day) {
    const { error } = await manager.client!.rpc('amend_day_end', {
      p_branch_id: branchId,
      p_trading_date: day,
    })
    // A successful call has no error and passes by the fallback. A day that is still open passes
    // too, since it needs no amending; another message fails the drill.
    expect(error?.message ?? 'This day is not closed').toBe('This day is not closed')
  }

  async function deliver(store: Store, names: readonly GoodsName[] = shelved) {
    const supplier = random.pick(suppliers)
    // Whole units in thousandths: a draw of 10 gives 50 units, kept as 50,000. The cost varies a
    // little from one delivery to the next.
    const goods = names.map((name) => ({
      name,
      amount: 1000 * (40 + random.upTo(100)),
      cost: GOODS[name].cost + random.upTo(100),
    }))
    const ask = atDesk(store)
    const id = randomUUID()
    const lines = goods.map(({ name, amount, cost }) => ({
      id: randomUUID(),
      productId: products[name],
      name,
      quantity: amount / 1000,
      unitCost: rand(cost),
    }))
    // The voucher is saved first and received second, because `receive_goods` refers to it and its
    // lines by the ids made here.
    const voucher = { id, number: timeDocumentNumber('GRV'), supplierId: supplier.id, lines }
    expect(await ask('save_goods_in', voucher)).toMatchObject({ ok: true })
    const captured = lines.map((line) => ({ lineId: line.id }))
    expect(await ask('receive_goods', { grvId: id, captured })).toMatchObject({ received: true })
    const worth = books.deliver(store.name, goods)
    // Amount times cost is thousandths of a unit times cents, so the 1000 is divided out only with
    // the VAT below. For 50,000 at 200 cents the sum is 10,000,000, and times 15 over 100,000
    // gives 1,500 cents on goods worth 10,000.
    const taxed = goods.reduce(
      (sum, { name, amount, cost }) => sum + (GOODS[name].vat ? amount * cost : 0),
      0,
    )
    supplier.delivered += worth
    supplier.deliveries.push({ id, store: store.name, goods, worth, vat: Math.round((taxed * 15) / 100_000) })
  }

  /** The supplier's invoice names all that he has brought since the last one, and a fee for driving there. */
  async function captureInvoice(supplier: Supplier) {
    // Takes the deliveries and empties the list in one step, so none can be invoiced twice or
    // cancelled afterwards. With nothing delivered there is no invoice, not even for a fee.
    const deliveries = supplier.deliveries.splice(0)
    if (deliveries.length === 0) return
    const worth = deliveries.reduce((sum, delivery) => sum + delivery.worth, 0)
    const fee = random.pick([0, 25_000])
    // The VAT of the deliveries was rounded one by one, and that of the fee is added to it. Goods
    // worth 100,000 with 15,000 VAT and a fee of 25,000 with 3,750 come to an invoice of 143,750
    // cents.
    const vat = deliveries.reduce((sum, delivery) => sum + delivery.vat, 0) + Math.round(fee * 0.15)
    const { data: account } = await bookkeeper
      .from('accounts')
      .select('id')
      .eq('book_id', bookId)
      .eq('account_code', '6800')
      .single()
      .throwOnError()
    // The expense account is sent only when there is a fee: spreading a zero adds no field.
    await bookkeeper
      .rpc('record_purchase_invoice', {
        _invoice: {
          id: randomUUID(),
          book_id: bookId,
          supplier_id: supplier.id,
          invoice_number: randomUUID().slice(0, 8),
          total_cost: rand(worth + fee + vat),
          vat_amount: rand(vat),
        },
        _deliveries: deliveries.map(({ id }) => id),
        ...(fee && { _expense_account_id: account.id }),
      })
      .throwOnError()
    supplier.owed += worth + fee + vat
    // Positive and negative amounts of an entry add up to zero, here as in the other postings.
    books.post({ 2400: worth, 6800: fee, 1400: vat, 2100: -(worth + fee + vat) })
  }

  async function paySupplier(day: Day, supplier: Supplier) {
    // The whole debt or half of it, rounded down to a full cent. A debt of one cent halves to
    // zero, and then no payment is made.
    const amount = random.pick([supplier.owed, Math.floor(supplier.owed / 2)])
    if (amount <= 0) return
    await bookkeeper
      .from('creditor_payments')
      .insert({ book_id: bookId, supplier_id: supplier.id, amount: rand(amount), method: 'EFT' })
      .throwOnError()
    supplier.owed -= amount
    // Money leaving the bank stands on the statement with a minus sign.
    books.statement.push({ day, text: supplier.name, amount: -amount })
    books.post({ 2100: amount, 1100: -amount })
  }

  const document = async (client: Client, body: object) => {
    const { data, error } = await client.functions.invoke('sales-documents', { body })
    // When the call fails, the response body is read from the error's context, so that the failed
    // check shows the backend's own answer next to the request that caused it.
    expect(error ? await error.context.json() : data, JSON.stringify(body)).toMatchObject({ ok: true })
  }

  /** A client asks for an offer, takes it, gets his goods and an invoice. */
  async function supplyClient(store: Store) {
    const debtor = random.pick(debtors)
    // Five whole units of each good drawn. The sale is skipped if none was drawn or if the store
    // lacks the stock.
    const wanted = shelved.filter(() => random.chance(0.4)).map((name) => ({ name, amount: 5000 }))
    if (wanted.length === 0 || !books.has(store.name, wanted)) return
    const { client, id: userId } = store.manager
    sits(client!)
    // Prices are in cents with VAT, while the line wants rand without it. Dividing by 100 plus the
    // rate does both: 2,300 cents at 15 percent is 2,300 / 115 = 20 rand.
    const lines = wanted.map(({ name, amount }) =>
      newDocumentLine({
        product_id: products[name],
        description: name,
        quantity: amount / 1000,
        unit_price_excl: company.prices[store.name][name] / (100 + company.vatOf(store.name, name)),
        vat_rate: company.vatOf(store.name, name),
      }),
    )
    const quoteId = randomUUID()
    const values = {
      valid_until: '',
      customer_name: debtor.name,
      customer_email: '',
      customer_phone: '',
      notes: '',
    }
    await createQuote(
      { id: quoteId, values: { client_id: debtor.id, ...values, lines } },
      { tenantId, branchId: store.branchId },
      debtor as never,
      userId,
    )
    // The steps build on each other: a draft is marked as sent, the sent quote becomes an order,
    // and the order is confirmed before it is delivered or invoiced.
    await markQuote(quoteId, 'draft', 'sent')
    const [orderId, invoiceId] = [randomUUID(), randomUUID()]
    await convertQuoteToSalesOrder({ quoteId, status: 'sent', orderId })
    await document(client!, { action: 'confirm', orderId })
    // Half of the orders go out without a delivery note. The books are told of the goods once, at
    // the invoice, in both cases.
    if (random.chance(0.5)) await document(client!, { action: 'deliver', orderId, noteId: randomUUID() })
    await document(client!, { action: 'invoice_order', orderId, invoiceId })
    let [total, vat] = [0, 0]
    const invoice: Invoice = { id: invoiceId, store: store.name, debtor, lines: [] }
    // The same object is filled in the loop below. Nothing is awaited in between, so no other
    // method can see it without its lines.
    invoices.push(invoice)
    for (const { name, amount } of wanted) {
      const cost = books.invoice(store.name, name, amount)
      const worth = (company.prices[store.name][name] * amount) / 1000
      total += worth
      // VAT is what is left after the rounded net amount, so the two always add up to the worth.
      // Five units at 2,300 are worth 11,500; the net is 10,000 and the VAT 1,500.
      const taxed = worth - Math.round((worth * 100) / (100 + company.vatOf(store.name, name)))
      vat += taxed
      invoice.lines.push({ name, amount, worth, vat: taxed, cost })
    }
    debtor.owes += total
    if (company.vatRates[store.name] > 0) books.supplied.total += total
    books.supplied.vat += vat
    books.post({ 1300: total, 4100: vat - total, 2200: -vat })
  }

  /** A line of an invoice is taken off again, with its goods or without. */
  async function creditClient() {
    // The invoice leaves the queue for good, and only its first line is credited; the others stay
    // owed.
    const invoice = invoices.shift()
    const line = invoice?.lines[0]
    if (!invoice || !line) return
    sits(bookkeeper)
    const id = randomUUID()
    const cameBack = random.chance(0.5)
    const { branchId } = company.stores[invoice.store]
    const { name, amount, worth, vat, cost } = line
    const rate = company.vatOf(invoice.store, name)
    // The unit price is worked back from the invoiced worth, not from today's price: 11,500 / 115
    // / 5,000 * 1,000 is again 20 rand.
    const values = {
      ...{ customer_id: invoice.debtor.id, credit_date: sastDateString(), original_invoice_id: invoice.id },
      ...{ goods_came_back: cameBack, notes: '' },
      lines: [
        newDocumentLine({
          product_id: products[name],
          description: name,
          quantity: amount / 1000,
          unit_price_excl: (worth / (100 + rate) / amount) * 1000,
          vat_rate: rate,
        }),
      ],
    }
    await createCreditNote({ bookId, place: { tenantId, branchId }, userId: undefined })({ id, values })
    await postCreditNote(id)
    invoice.debtor.owes -= worth
    if (company.vatRates[invoice.store] > 0) books.supplied.total -= worth
    books.supplied.vat -= vat
    books.post({ 1300: -worth, 4100: worth - vat, 2200: vat })
    // The debt and the VAT fall either way, but stock returns only with the goods, and at the cost
    // at which they left.
    if (cameBack) books.restock(invoice.store, name, amount, cost)
  }

  async function receiveMoney(debtor: Debtor) {
    if (debtor.owes <= 0) return
    // All of the debt or a third, rounded up so that at least one cent is paid.
    const amount = random.pick([debtor.owes, Math.ceil(debtor.owes / 3)])
    const { data: open } = await bookkeeper
      .from('sales_invoices')
      .select('id, total_amount, amount_paid')
      .eq('customer_id', debtor.id)
      .is('voided_at', null)
      .order('created_at')
      .throwOnError()
    let left = amount
    // Spreads the payment over the invoices from the oldest on. With 5,000 and 8,000 open, a
    // payment of 6,000 gives 5,000 to the first and 1,000 to the second. Invoices that get nothing
    // are left out.
    const allocations = open.flatMap(({ id, total_amount, amount_paid }) => {
      const part = Math.min(left, cents(total_amount) - cents(amount_paid))
      left -= part
      return part > 0 ? [{ invoiceId: id, amount: rand(part) }] : []
    })
    const method = random.pick(['cash', 'eft', 'card'] as const)
    await document(bookkeeper, {
      action: 'receive_money',
      paymentId: randomUUID(),
      bookId,
      clientId: debtor.id,
      amount: rand(amount),
      method,
      allocations,
    })
    debtor.owes -= amount
    // Cash is not counted here, as only card and EFT money waits for the bank in `atOffice`.
    if (method !== 'cash') atOffice[method] += amount
    books.post({ [{ cash: '1010', eft: '1150', card: '1110' }[method]]: amount, 1300: -amount })
  }

  async function waste(store: Store) {
    const name = random.pick(shelved)
    // Two whole pieces, or 0.35 of a unit for goods that are not counted in pieces.
    const amount = GOODS[name].unit === 'each' ? 2000 : 350
    if (!books.has(store.name, [{ name, amount }])) return
    sits(store.manager.client!)
    const fields = { product_id: products[name], adjustment_type: 'waste', reason_code: '', notes: '' }
    const adjustment = change({ ...fields, quantity_change: amount / 1000, units: [] })
    await recordStockAdjustment(store.branchId, store.manager.id)(adjustment)
    books.lose(store.name, name, amount)
  }

  /** Some of it was stolen, which comes out here. */
  async function count(store: Store) {
    const { client, id: userId } = store.manager
    sits(client!)
    const id = randomUUID()
    const request = { branchId: store.branchId, scopeType: 'full', notes: '' }
    await createStocktake(id, tenantId, userId, request as never)
    // Recipe goods have no shelf to count, so their lines are passed over and stay uncounted when
    // the stock-take is posted.
    for (const line of await linesQuery(id).queryFn()) {
      const name = goodsNames.find((each) => products[each] === line.product_id)!
      if (GOODS[name].recipe) continue
      const there = books.shelves[store.name][name].amount
      const stolen = there > 2000 && random.chance(0.3) ? 1000 : 0
      // The loss is booked before the count is saved, so the books already expect the lower figure
      // that is about to be entered.
      if (stolen) books.lose(store.name, name, stolen)
      // Shelf amounts in the books may hold fractions of a thousandth, so they are rounded first:
      // 42,350.4 with 1,000 stolen is entered as 41.35.
      const quantity = (Math.round(there) - stolen) / 1000
      expect(await saveCount(line, { quantity } as never, userId, async () => null)).not.toBeNull()
    }
    await postStocktake(id, 'exclude')
  }

  async function transfer(from: Store, to: Store) {
    const name = random.pick(shelved)
    const amount = 5000
    if (!books.has(from.name, [{ name, amount }])) return
    sits(company.owner)
    const ends = { from_branch_id: from.branchId, to_branch_id: to.branchId, notes: '' }
    const { id } = await createTransfer(tenantId)(change(ends))
    await addToTransfer(id, [], { productId: products[name], quantity: amount / 1000, onHand: amount })
    await dispatchTransfer(id)
    // The line ids come from the backend, so the lines are read back before receiving. The full
    // amount arrives, and the books move the goods only then.
    const lines = (await transferLinesQuery(id).queryFn()).map((line) => ({
      id: line.id,
      quantity: amount / 1000,
    }))
    await receiveTransfer({ transferId: id, lines, missingUnits: [] })
    books.send(from.name, to.name, name, amount)
  }

  async function closeDay(store: Store, tradingDate: Day, coveredDates?: Day[]) {
    const ask = atDesk(store)
    const read = () => ask('read_day_end', { tradingDate, coveredDates })
    // Tills that have not closed are excluded for this date first, each with a reason; otherwise
    // they would still stand open when the day is closed.
    for (const till of (await read()).tills) {
      if (till.is_closed) continue
      const reason = { terminalId: till.terminal_id!, tradingDate, reasonCode: 'terminal_offline' }
      expect(await ask('exclude_terminal', reason)).toMatchObject({ ok: true })
    }
    // Read again, because the exclusions above may have changed the answer. The closure is built
    // from this second reading.
    const { figures, blockers, payouts } = await read()
    expect(
      payouts.reduce((sum, { amount }) => sum + cents(amount), 0),
      `pay-outs that ${store.name} lists for ${tradingDate}`,
    ).toBe(cents(figures.cash.payouts))
    // No order, table or held order may be open, so tabs have to be paid before this method is
    // called.
    expect(blockers).toEqual({ orders: [], tables: [], heldOrders: 0 })
    const closure = {
      branch_id: store.branchId,
      trading_date: tradingDate,
      closed_by: store.manager.id,
      client_closure_id: randomUUID(),
      total_revenue: figures.sales.total,
      transaction_count: figures.sales.sales_count,
      cash_counted: figures.cash.counted,
      closed_at: new Date().toISOString(),
      ...(coveredDates && { covered_dates: coveredDates, is_combined_window: true }),
    }
    const { data } = await store.manager.client!.functions.invoke('close-day-end', {
      body: { closure, live: { clockOutStaff: true } },
    })
    expect(data).toMatchObject({ ok: true })
    return figures
  }

  /** What tills without a line tell of closed days. Gives the days whose sales go to the next day end. */
  async function settleLateSales(store: Store, action: 'amend_prior' | 'roll_forward') {
    const client = store.manager.client!
    // Asks for one waiting row at a time and looks afresh after each answer, since settling a
    // whole till may clear several rows. It ends when none awaits review, and returns no value.
    for (;;) {
      const { data } = await client
        .from('late_sales_reconciliation_queue')
        .select('id')
        .eq('branch_id', store.branchId)
        .eq('status', 'awaiting_review')
        .limit(1)
        .throwOnError()
      if (!data[0]) return
      const body = { branchId: store.branchId, queueId: data[0].id, action, wholeTill: true }
      const { data: answer } = await client.functions.invoke('reconcile-late-sales', { body })
      expect(answer).toMatchObject({ ok: true })
    }
  }

  // `atOffice` is handed out as the live object, so its holder sees later payments too.
  return {
    ...{
      addPartners,
      loadWallet,
      changePrice,
      dismiss,
      cancelDelivery,
      deliver,
      captureInvoice,
      paySupplier,
      supplyClient,
      creditClient,
      receiveMoney,
    },
    ...{ waste, count, transfer, closeDay, amendDay, settleLateSales, atOffice },
  }
}
