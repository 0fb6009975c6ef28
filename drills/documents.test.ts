/*
 * Plays a random day of sales documents against a backend and keeps its own account of it in
 * memory: what each client owes, what each place holds, and which documents can still be credited
 * or voided. Each act in `play` picks from the shared lists, sends a request, checks that it is
 * granted or refused as the lists predict, and only then changes them. Sales and charges of a till
 * without a line wait for `upload`, which runs once more at the end with all tills connected. The
 * test then holds debts, ledger, shelves and document numbers in the database against that
 * account, so an act that changes one side must change the other.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { computeDocumentTotals, computeLineTotals } from '@/sales-documents/lines/lineTotals'
import { multiplyMoney, roundCents } from '@/shared/money'
import {
  type Backend,
  type Client,
  clientFor,
  startServerBackend,
  startTestBackend,
} from '../backend/testing'
import { type Random, randomFrom } from './random'
import { isLong, MOST_MS, seedsToPlay } from './settings'
import {
  openStockroom,
  type Place,
  put,
  roundGrams,
  type Sold,
  sell,
  send,
  some,
  type Till,
} from './stockroom'

/*
 * Three clients buy from two offices and at two tills, one of them often without a line: on orders that are delivered and
 * invoiced in parts, on invoices, and on account. They pay, now and then more than they owe; goods and money go back, and
 * documents are voided. Answers are lost, and requests sent twice. In the end everybody says the same of what is owed.
 */
const SEEDS = seedsToPlay(2)
const STEPS = isLong ? 200 : 60

let backend: Backend
beforeAll(async () => {
  // With `DATABASE_URL` set the same day is played on the server backend, otherwise on the test
  // backend.
  backend = await (process.env.DATABASE_URL ? startServerBackend() : startTestBackend())
})
afterAll(() => backend.close())

/**
 * `Found` is only a claim about the rows, which nothing checks. Queries whose sums are compared as
 * numbers therefore cast them to float themselves.
 */
const rows = async <Found = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Found>(text, params)).rows

/** What a client pays for one, and the VAT in it. */
const SOLD = {
  Cola: { price: 45.5, vat: 15 },
  Bread: { price: 18.99, vat: 0 },
  Flour: { price: 20, vat: 15 },
  /** Each has a serial number. */
  Phone: { price: 1299, vat: 15 },
} as const
type Name = keyof typeof SOLD
const names = Object.keys(SOLD) as Name[]

interface Debtor {
  id: string
  /** By what the script has seen him take and pay. */
  owes: number
}

interface Line {
  id: string
  name: Name
  quantity: number
  /** With VAT, and without. */
  worth: number
  excl: number
  /** Phones that the client has. */
  phones: string[]
}

/**
 * Delivered and invoiced are counted apart, as either may run ahead of the other. What has left
 * the shelf is the larger of the two.
 */
interface Order {
  id: string
  place: Place
  debtor: Debtor
  lines: (Line & { delivered: number; invoiced: number })[]
}

/**
 * Lines of an order's note keep the ids of the order's lines; a note without an order has the ids
 * of its items in the database. `voidNote` and `invoice` find their way back by these ids.
 */
interface Note {
  id: string
  place: Place
  order: Order | null
  lines: Line[]
}

interface Invoice {
  id: string
  place: Place
  debtor: Debtor
  order: Order | null
  lines: (Line & { credited: number })[]
  /** Goods that left with a note of their own. */
  hasLeft: boolean
  /**
   * Credit notes that still stand. `voidInvoice` expects a refusal unless this is zero.
   */
  credits: number
}

interface Credit {
  id: string
  invoice: Invoice
  /**
   * The very object in the invoice's list, so voiding the credit changes `credited` and `phones`
   * there as well.
   */
  line: Invoice['lines'][number]
  quantity: number
  worth: number
  cameBack: boolean
  phones: string[]
}

/**
 * Holds sales that were paid in cash after all too, since `correctPayment` can move them to the
 * account.
 */
interface OnAccount {
  sold: Sold
  debtor: Debtor
  method: 'account' | 'cash'
  total: number
}

interface Answer {
  ok: boolean
  error?: string
  code?: string
}

/** Parts end where the worth of all up to them does. */
const share = ({ worth, excl, quantity }: Line, before: number, part: number) => {
  // A part is the difference between two running totals, not a share worked out by itself. Of 3
  // Bread worth 56.97, the second one is 37.98 less 18.99, so 18.99. `before` is the quantity
  // already taken from the line.
  const partOf = (amount: number) =>
    roundCents(multiplyMoney(amount, (before + part) / quantity) - multiplyMoney(amount, before / quantity))
  // Net and VAT are divided separately and then added, so a part's worth is the sum of its two
  // rounded amounts.
  const [net, vat] = [partOf(excl), partOf(roundCents(worth - excl))]
  return { worth: roundCents(net + vat), excl: net }
}

/**
 * The item has to be in the list: for one that isn't, `indexOf` gives -1 and `splice` would remove
 * the last item.
 */
const drop = <Item>(list: Item[], item: Item) => void list.splice(list.indexOf(item), 1)

async function play(random: Random) {
  const room = await openStockroom(backend, random)
  const { tenant, products, places, office, atDesk } = room
  // Only the first of these two has its line switched off and on in the loop at the end.
  const tills = [room.tills[0]!, room.tills[2]!]
  const cashier = await clientFor(backend, tenant.people.cashier)
  const [{ book }] = (await rows<{ book: string }>(
    'select book_id as book from branches where id = $1',
    tenant.branchId,
  )) as [{ book: string }]
  // Makes the product agree with the rate of 0 in `SOLD`; `sellOnAccount` also leaves Bread out of
  // the tax.
  await rows(`update products set vat_type = 'zero' where id = $1`, products.Bread)
  const debtors: Debtor[] = []
  // The low limit makes refusals for credit happen: one Phone at 1299 fits within 1500, two at
  // 2598 do not. The other two limits are far above what a day comes to.
  for (const credit_limit of [1500, 1e6, 1e6]) {
    const { data } = await office
      .from('fin_customers')
      .insert({
        tenant_id: tenant.id,
        customer_id: tenant.id,
        name: `Client ${debtors.length}`,
        credit_limit,
      })
      .select('id')
      .single()
      .throwOnError()
    debtors.push({ id: data.id, owes: 0 })
  }
  // An account of the other kind, kept in `patron_accounts` and not in `fin_customers`. Sales
  // without a debtor go on it.
  const [house] = await rows<{ patron: string; account: string }>(
    `with patron as (insert into patrons (customer_id, name, phone_number) values ($1, 'Lerato', '0821234567') returning id)
     insert into patron_accounts (customer_id, patron_id, account_number) select $1, id, 'A1' from patron
     returning patron_id as patron, id as account`,
    tenant.id,
  )

  const told: string[] = []
  const orders: Order[] = []
  const notes: Note[] = []
  const invoices: Invoice[] = []
  const credits: Credit[] = []
  const onAccount: OnAccount[] = []
  /** What tills without a line have yet to write on an account. */
  const charges: { till: Till; charge: () => Promise<unknown> }[] = []
  const upload = async () => {
    // Charges of a till that is still without a line stay in the list for a later upload.
    const due = charges.filter(({ till }) => till.isOnline)
    // It may overtake its sale.
    await Promise.all([...tills.map(send), ...due.map(({ charge }) => charge())])
    for (const each of due) drop(charges, each)
  }

  /** Now and then the answer is lost, or somebody presses twice: what was done once is not done again. */
  async function act(person: Client, body: Record<string, unknown>): Promise<Answer> {
    // Sends the same body, ids included, at each call. A refusal comes as an error whose response
    // holds the reason, and is turned into an ordinary answer, so that callers can look at its
    // code.
    const ask = async () => {
      const { data, error } = await person.functions.invoke('sales-documents', { body })
      return (error ? { ok: false, ...(await error.context.json()) } : data) as Answer
    }
    // About three in ten requests go out twice at the same time, and one in five once more after
    // the answer.
    const answers = await Promise.all(random.chance(0.3) ? [ask(), ask()] : [ask()])
    if (random.chance(0.2)) answers.push(await ask())
    const [answer] = answers
    // Once the first answer is a success, the repeats have to give exactly the same one. After a
    // refusal they are not compared.
    if (answer!.ok) expect(answers, told.join(', ')).toEqual(answers.map(() => answer))
    return answer!
  }
  // For requests that the lists say must be granted; a refusal fails the test with the body and
  // the story so far.
  const must = async (person: Client, body: Record<string, unknown>) =>
    expect(await act(person, body), `${JSON.stringify(body)} after ${told.join(', ')}`).toMatchObject({
      ok: true,
    })

  // The cashier only works at the first place, while the office may act for either.
  const deskOf = (place: Place) => (place === places[0] ? random.pick([cashier, office]) : office)
  const lineOf = (name: Name, quantity: number, phones: string[] = []): Line => {
    // 2 Cola are worth 91.00, of which 91 / 1.15 = 79.13 is without VAT.
    const worth = roundCents(quantity * SOLD[name].price)
    const excl = roundCents(worth / (1 + SOLD[name].vat / 100))
    return { id: randomUUID(), name, quantity, worth, excl, phones }
  }
  // Phones are left out, as they need units picked one by one. So are quantities worth less than a
  // cent. An empty basket is drawn again, so callers can count on at least one line.
  const basket = (): Line[] => {
    const lines = names.flatMap((name) => {
      if (name === 'Phone' || random.chance(0.4)) return []
      const quantity = some(name, random, 8)
      return quantity * SOLD[name].price < 0.01 ? [] : [lineOf(name, quantity)]
    })
    return lines.length > 0 ? lines : basket()
  }
  // The unit price stays unrounded. Cola rounded to 39.57 before VAT would make 100 of them
  // 4550.55 instead of 4550.
  const priced = ({ name, quantity }: Pick<Line, 'name' | 'quantity'>) => ({
    quantity,
    unit_price_excl: SOLD[name].price / (1 + SOLD[name].vat / 100),
    discount_percent: 0,
    vat_rate: SOLD[name].vat,
  })
  const partsOf = <Part extends Line>(lines: Part[], done: (line: Part) => number) => {
    const parts = lines.flatMap((line) => {
      // Of 5 with 2 done, 3 are left: half of the time all 3 are taken, otherwise 1 or none. Lines
      // with nothing taken are left out of both results.
      const left = roundGrams(line.quantity - done(line))
      const part = random.pick([left, left, Math.min(left, 1), 0])
      return part > 0 ? [{ line, part }] : []
    })
    return { parts, quantities: Object.fromEntries(parts.map(({ line, part }) => [line.id, part])) }
  }
  /** Goods leave with the note or with the invoice, whichever comes first. */
  const moveOrder = (
    { place }: Order,
    line: Order['lines'][number],
    change: Partial<Record<'delivered' | 'invoiced', number>>,
  ) => {
    // Only a change in the larger count moves stock. Deliver 3 and the shelf loses 3; invoice 5
    // and it loses 2 more. Voiding that note afterwards moves nothing, because 5 are still
    // invoiced. Voids pass negative changes.
    const before = Math.max(line.delivered, line.invoiced)
    line.delivered = roundGrams(line.delivered + (change.delivered ?? 0))
    line.invoiced = roundGrams(line.invoiced + (change.invoiced ?? 0))
    put(place, line.name, before - Math.max(line.delivered, line.invoiced))
  }

  async function order() {
    const place = random.pick(places)
    const debtor = random.pick(debtors)
    const person = deskOf(place)
    const id = randomUUID()
    const lines = basket().map((line) => ({ ...line, delivered: 0, invoiced: 0 }))
    const totals = computeDocumentTotals(lines.map(priced))
    const header = {
      id,
      tenant_id: tenant.id,
      branch_id: place.branchId,
      book_id: book,
      client_id: debtor.id,
    }
    await person
      .from('sales_orders')
      .insert({ ...header, subtotal_excl: totals.excl, vat_amount: totals.vat, total_incl: totals.incl })
      .throwOnError()
    await person
      .from('sales_order_lines')
      .insert(
        lines.map((line, at) => {
          // The order's table calls it `quantity_ordered`, so the quantity is parted from the
          // price fields before these are spread into the row.
          const { quantity, ...price } = priced(line)
          const { excl, vat } = computeLineTotals({ quantity, ...price })
          return {
            ...price,
            id: line.id,
            tenant_id: tenant.id,
            sales_order_id: id,
            line_no: at + 1,
            product_id: products[line.name],
            description: line.name,
            quantity_ordered: quantity,
            line_total_excl: excl,
            vat_amount: vat,
          }
        }),
      )
      .throwOnError()
    told.push(`order ${id.slice(0, 4)}`)
    // Header and lines have to be in place first, since the request names only the order.
    const answer = await act(person, { action: 'confirm', orderId: id })
    if (!answer.ok) {
      expect(answer.code, answer.error).toBe('CREDIT')
      // An order left unconfirmed never enters `orders`, so no later act touches it. Otherwise the
      // office confirms it over the limit.
      if (random.chance(0.5)) return
      await must(office, { action: 'confirm', orderId: id, override: true })
    }
    orders.push({ id, place, debtor, lines })
  }

  async function deliver() {
    const wanted = random.pick(orders)
    if (!wanted) return
    // Measured by what was delivered alone, so goods already invoiced can still get a note.
    const { parts, quantities } = partsOf(wanted.lines, (line) => line.delivered)
    if (parts.length === 0) return
    const id = randomUUID()
    told.push(`deliver ${id.slice(0, 4)} of ${wanted.id.slice(0, 4)}`)
    await must(deskOf(wanted.place), { action: 'deliver', orderId: wanted.id, noteId: id, quantities })
    for (const { line, part } of parts) moveOrder(wanted, line, { delivered: part })
    // The copies keep the order line's id, by which `voidNote` finds the line again.
    const lines = parts.map(({ line, part }) => ({ ...line, quantity: part }))
    notes.push({ id, place: wanted.place, order: wanted, lines })
  }

  async function invoiceOrder() {
    const wanted = random.pick(orders)
    if (!wanted) return
    const { parts, quantities } = partsOf(wanted.lines, (line) => line.invoiced)
    if (parts.length === 0) return
    const id = randomUUID()
    const { place, debtor } = wanted
    const request = { action: 'invoice_order', orderId: wanted.id, invoiceId: id, quantities }
    told.push(`invoice ${id.slice(0, 4)} of ${wanted.id.slice(0, 4)}`)
    const answer = await act(deskOf(place), request)
    if (!answer.ok) {
      // The credit limit is the only reason for which this may be refused. The office then repeats
      // the request under the same invoice id.
      expect(answer.code, answer.error).toBe('CREDIT')
      await must(office, { ...request, override: true })
    }
    const lines = parts.map(({ line, part }) => {
      // Has to come before `moveOrder`, which raises `line.invoiced`: the share starts from what
      // was invoiced until now.
      const invoiced = share(line, line.invoiced, part)
      moveOrder(wanted, line, { invoiced: part })
      debtor.owes += invoiced.worth
      return { ...line, quantity: part, ...invoiced, credited: 0 }
    })
    invoices.push({ id, place, debtor, order: wanted, lines, hasLeft: true, credits: 0 })
  }

  /** Goods go to a client at once, and he has no order. */
  async function note() {
    const place = random.pick(places)
    const person = deskOf(place)
    const id = randomUUID()
    const lines = basket()
    told.push(`note ${id.slice(0, 4)}`)
    await act(person, {
      action: 'write_note',
      noteId: id,
      branchId: place.branchId,
      customerName: 'Walk-in',
      lines: lines.map(({ name, quantity }) => ({
        product_id: products[name],
        description: name,
        quantity,
        unit_price_excl: 0,
        vat_rate: 15,
      })),
    })
    const items = await rows<{ id: string }>(
      'select id from delivery_note_items where delivery_note_id = $1 order by line_no',
      id,
    )
    // The server gives the items ids of its own. They are read in the order of the lines and taken
    // over here, because an invoice for this note must name them.
    for (const [at, line] of lines.entries()) line.id = items[at]!.id
    for (const { name, quantity } of lines) put(place, name, -quantity)
    notes.push({ id, place, order: null, lines })
  }

  async function invoice() {
    // Looks for a note without an order that no standing invoice covers. The first line's id is
    // enough to tell, since the invoice keeps the ids of the note's items. If there is none, the
    // goods are sold directly.
    const noted = random.chance(0.5)
      ? notes.find((each) => !each.order && !invoices.some(({ lines }) => lines[0]!.id === each.lines[0]!.id))
      : undefined
    const place = noted?.place ?? random.pick(places)
    const debtor = random.pick(debtors)
    // `slice` leaves the shelf as it is, for the request may still be refused and given up. The
    // phones leave it further down.
    const phones = noted ? [] : place.phones.slice(0, random.upTo(3))
    const lines = [
      ...(noted?.lines ?? basket()),
      ...(phones.length > 0 ? [lineOf('Phone', phones.length, phones)] : []),
    ].map((line) => ({ ...line, credited: 0 }))
    const id = randomUUID()
    told.push(`invoice ${id.slice(0, 4)}${noted ? ` for note ${noted.id.slice(0, 4)}` : ''}`)
    const request = {
      action: 'invoice',
      invoiceId: id,
      bookId: book,
      branchId: place.branchId,
      clientId: debtor.id,
      lines: lines.map((line) => ({
        ...priced(line),
        product_id: products[line.name],
        delivery_note_item_id: noted ? line.id : null,
        unit_ids: line.phones,
        description: line.name,
      })),
    }
    const answer = await act(office, request)
    if (!answer.ok) {
      expect(answer.code, answer.error).toBe('CREDIT')
      if (random.chance(0.5)) return
      await must(office, { ...request, override: true })
    }
    place.phones = place.phones.filter((phone) => !phones.includes(phone))
    for (const { name, quantity, worth } of lines) {
      // Goods of a note left the shelf when the note was written, and must not be taken off twice.
      if (!noted) put(place, name, -quantity)
      debtor.owes += worth
    }
    invoices.push({ id, place, debtor, order: null, lines, hasLeft: !!noted, credits: 0 })
  }

  /** With new money, with what lies on his account, or with both. */
  async function pay() {
    const debtor = random.pick(debtors)
    // What is free is all the client has paid, less what has been set against invoices.
    const [account] = await rows<{ free: number }>(
      `select coalesce(sum(amount - coalesce(
         (select sum(amount) from payment_allocations where payment_id = payment.id), 0)), 0)::float as free
       from payments_received as payment where customer_id = $1`,
      debtor.id,
    )
    const open = await rows<{ id: string; open: number }>(
      `select id, (total_amount - amount_paid)::float as open from sales_invoices
       where customer_id = $1 and voided_at is null and total_amount > amount_paid order by invoice_date, created_at, id`,
      debtor.id,
    )
    // Zero means that no new money comes in and only what lies on the account is divided.
    // Otherwise it is at least a cent.
    const amount = random.chance(0.3) ? 0 : (1 + random.upTo(60_000)) / 100
    let left = roundCents(account!.free + amount)
    const allocations = open.flatMap(({ id, open: due }) => {
      // Goes through the invoices from the oldest and never gives out more than is left. With 50
      // free and 100 new, a due of 120 can be met in full, and at most 30 goes to the next.
      // Whatever remains stays on the account for a later payment.
      const part = roundCents(Math.min(left, random.pick([due, due, due / 2, 0])))
      left = roundCents(left - part)
      return part > 0 ? [{ invoiceId: id, amount: part }] : []
    })
    if (amount === 0 && allocations.length === 0) return
    told.push(`pay R${amount}`)
    await must(office, {
      action: 'receive_money',
      paymentId: randomUUID(),
      bookId: book,
      clientId: debtor.id,
      amount,
      method: random.pick(['cash', 'eft', 'card']),
      allocations,
    })
    // Only new money lowers the debt; setting old money against an invoice changes nothing in
    // total. The figure goes below zero when he pays more than he owes.
    debtor.owes -= amount
  }

  async function credit() {
    const of = random.pick(invoices)
    const line = of && random.pick(of.lines)
    const left = line ? roundGrams(line.quantity - line.credited) : 0
    if (!of || !line || left <= 0) return
    const quantity = random.pick([left, Math.min(left, 1)])
    const { worth, excl } = share(line, line.credited, quantity)
    // A small part of a weighed line can round to nothing, and there is then no credit to give.
    if (worth <= 0) return
    const cameBack = random.chance(0.5)
    // Without goods coming back the client keeps his phones, though they are credited. Otherwise
    // as many as are credited move from his line to the credit.
    const phones = cameBack ? line.phones.splice(0, line.name === 'Phone' ? quantity : 0) : []
    const id = randomUUID()
    told.push(`credit ${id.slice(0, 4)} of ${of.id.slice(0, 4)}${cameBack ? ' with goods' : ''}`)
    const header = {
      id,
      book_id: book,
      branch_id: of.place.branchId,
      customer_id: of.debtor.id,
      original_invoice_id: of.id,
      goods_came_back: cameBack,
    }
    // The note has a single line, so one id serves the note, its item and the link to the phones.
    await office.from('credit_notes').insert(header).throwOnError()
    await office
      .from('credit_note_items')
      .insert({
        id,
        credit_note_id: id,
        product_id: products[line.name],
        description: line.name,
        quantity,
        unit_price: excl / quantity,
        vat_rate: SOLD[line.name].vat,
        line_total_excl: excl,
        vat_amount: roundCents(worth - excl),
      })
      .throwOnError()
    const pick = { tenant_id: tenant.id, doc_type: 'credit_note', doc_id: id, doc_line_id: id }
    await office
      .from('document_line_units')
      .insert(phones.map((unit_id) => ({ ...pick, unit_id })))
      .throwOnError()
    const post = () => office.rpc('fn_post_credit_note', { p_credit_note_id: id }).throwOnError()
    // Posting may be asked for twice at once, yet the debt and the shelf below change a single
    // time.
    await Promise.all(random.chance(0.3) ? [post(), post()] : [post()])
    line.credited = roundGrams(line.credited + quantity)
    of.debtor.owes -= worth
    of.credits++
    if (cameBack) put(of.place, line.name, quantity)
    of.place.phones.push(...phones)
    credits.push({ id, invoice: of, line, quantity, worth, cameBack, phones })
  }

  // Goes through `act`, so a void can be repeated as well. The callers compare `ok` with what
  // their lists predict.
  const take = (document: string, id: string) => {
    told.push(`void ${document} ${id.slice(0, 4)}`)
    return act(office, { action: 'void', document, id, reason: 'Mistake' })
  }

  async function voidCredit() {
    const wrong = random.pick(credits)
    if (!wrong) return
    const { invoice: of, line, quantity, worth, cameBack, phones } = wrong
    // Without phones `every` is true of the empty list, so the void has to be granted.
    const { ok } = await take('credit_note', wrong.id)
    // Somebody else may have bought the phone since.
    expect(ok, told.join(', ')).toBe(phones.every((phone) => of.place.phones.includes(phone)))
    if (!ok) return
    of.place.phones = of.place.phones.filter((phone) => !phones.includes(phone))
    // The reverse of `credit`: phones, credited quantity, debt, count and stock all return to what
    // they were before it.
    line.phones.push(...phones)
    line.credited = roundGrams(line.credited - quantity)
    of.debtor.owes += worth
    of.credits--
    if (cameBack) put(of.place, line.name, -quantity)
    drop(credits, wrong)
  }

  async function voidInvoice() {
    const wrong = random.pick(invoices)
    if (!wrong) return
    const { ok } = await take('invoice', wrong.id)
    // An invoice with a credit note against it has to be refused. The whole quantity of each line
    // can therefore be reversed below.
    expect(ok, told.join(', ')).toBe(wrong.credits === 0)
    if (!ok) return
    for (const { id, name, quantity, worth, phones } of wrong.lines) {
      wrong.place.phones.push(...phones)
      wrong.debtor.owes -= worth
      const ordered = wrong.order?.lines.find((line) => line.id === id)
      // Goods of an order return only as far as no delivery note still covers them, which
      // `moveOrder` works out. Goods that left with a note of their own stay away until that note
      // is voided.
      if (ordered) moveOrder(wrong.order!, ordered, { invoiced: -quantity })
      else if (!wrong.hasLeft) put(wrong.place, name, quantity)
    }
    drop(invoices, wrong)
  }

  async function voidNote() {
    const wrong = random.pick(notes)
    if (!wrong) return
    // Only a note without an order is held by its invoice. For an order, the count of what was
    // invoiced keeps the goods off the shelf.
    const isInvoiced = !wrong.order && invoices.some(({ lines }) => lines[0]!.id === wrong.lines[0]!.id)
    const { ok } = await take('delivery_note', wrong.id)
    expect(ok, told.join(', ')).toBe(!isInvoiced)
    if (!ok) return
    for (const { id, name, quantity } of wrong.lines) {
      const ordered = wrong.order?.lines.find((line) => line.id === id)
      if (ordered) moveOrder(wrong.order!, ordered, { delivered: -quantity })
      else put(wrong.place, name, quantity)
    }
    drop(notes, wrong)
  }

  async function voidOrder() {
    const wrong = random.pick(orders)
    if (!wrong) return
    const { ok } = await take('sales_order', wrong.id)
    // Parts that were voided again count as never done, so such an order can be voided too.
    expect(ok, told.join(', ')).toBe(wrong.lines.every((line) => line.delivered === 0 && line.invoiced === 0))
    if (ok) drop(orders, wrong)
  }

  /** With a line the till asks for his credit first. Now and then he pays in cash after all. */
  async function sellOnAccount() {
    const till = random.pick(tills)
    const sold = sell(room, till, random)
    if (!sold) return
    const { item } = sold
    const total = item.sale.total_amount!
    const taxed = item.sale_items.filter(({ product_id }) => product_id !== products.Bread)
    // The subtotals include VAT, which is 15 of every 115: 5.93 in one Cola at 45.50.
    const tax = roundCents((taxed.reduce((sum, { subtotal }) => sum + Number(subtotal), 0) * 15) / 115)
    const debtor = random.chance(0.2) ? null : random.pick(debtors)
    // The till's sale is completed in place, and goes out with a later `upload`.
    Object.assign(item.sale, {
      tax_amount: tax,
      subtotal: roundCents(total - tax),
      patron_id: debtor?.id ?? house!.patron,
    })
    // The charge id is made from the sale's id, so asking again, now or after the line is back,
    // names the same charge.
    const charge = () =>
      till.ask('charge_patron_account', {
        accountId: debtor ? `fc:${debtor.id}` : house!.account,
        amount: total,
        clientChargeId: `chg_${item.client_sale_id}`,
        saleClientId: item.client_sale_id,
      })
    let isGranted = true
    // Without a line nothing is asked and the sale counts as granted. With one, the till repeats
    // the question until it hears an answer, which it does four times in five, or until it is
    // refused.
    for (let heard = !till.isOnline; !heard && isGranted; heard = random.chance(0.8)) {
      isGranted = (await charge()).error === undefined
    }
    // A refusal always ends in cash, and so does one in ten of the granted ones. The debt below
    // goes by how he paid, not by the charge that was granted.
    const method = isGranted && random.chance(0.9) ? 'account' : 'cash'
    told.push(`sell for R${total}, ${method}${till.isOnline ? '' : ', without a line'}`)
    item.sale.payment_method = method
    item.pos_payments[0]!.payment_method = method
    if (!till.isOnline && method === 'account') charges.push({ till, charge })
    // The house account is not followed here. The test counts its balance when it compares the
    // ledger with what is owed.
    if (!debtor) return
    if (method === 'account') debtor.owes += total
    onAccount.push({ sold, debtor, method, total })
  }

  // Undefined as long as the till has not uploaded the sale; the acts that need it then do
  // nothing.
  const saleOf = async ({ sold }: OnAccount) =>
    (
      await rows<{ id: string }>('select id from sales where client_sale_id = $1', sold.item.client_sale_id)
    )[0]?.id

  async function takeBack() {
    const sale = random.pick(onAccount)
    const saleId = sale && (await saleOf(sale))
    const line = sale && random.pick(sale.sold.lines)
    if (!saleId || !line || line.left < 1) return
    told.push(`take back 1 ${line.name}`)
    const phones = line.phones.splice(0, 1)
    const body = {
      refundId: randomUUID(),
      branchId: sale.sold.place.branchId,
      originalSaleId: saleId,
      reason: 'Quality issue',
      tender: 'voucher',
      lines: [{ saleItemId: line.id, quantity: 1 }],
      stockUnitIds: phones,
    }
    // The refund is sent again under the same id until its answer is heard. Each answer must be a
    // success, while the goods come back once.
    for (let heard = false; !heard; heard = random.chance(0.8)) {
      expect((await office.functions.invoke('process-pos-refund', { body })).data).toMatchObject({ ok: true })
    }
    // Keeps the sale out of `voidSale` and `correctPayment`, which both take it as a whole.
    sale.sold.isRefunded = true
    line.left = roundGrams(line.left - 1)
    put(sale.sold.place, line.name, 1)
    sale.sold.place.phones.push(...phones)
    if (sale.method === 'account') sale.debtor.owes -= 20
  }

  async function voidSale() {
    const sale = random.pick(onAccount.filter(({ sold }) => !sold.isRefunded))
    const saleId = sale && (await saleOf(sale))
    if (!saleId) return
    told.push('void sale')
    const request = { saleId, reason: 'Brought back', allowed: {} }
    expect(await atDesk(office, sale.sold.place)('void_sale', request)).toMatchObject({ ok: true })
    for (const { name, left, phones } of sale.sold.lines) {
      // What is left on the line is what goes back on the shelf.
      put(sale.sold.place, name, left)
      sale.sold.place.phones.push(...phones)
    }
    if (sale.method === 'account') sale.debtor.owes -= sale.total
    drop(onAccount, sale)
  }

  async function correctPayment() {
    const sale = random.pick(onAccount.filter(({ sold }) => !sold.isRefunded))
    const saleId = sale && (await saleOf(sale))
    if (!saleId) return
    const { till, place } = sale.sold
    const managerId = tenant.people.customer_admin.id
    const method = sale.method === 'cash' ? 'account' : 'cash'
    // The till needs a manager's approval to change a payment. A new one is written for each
    // attempt, valid for an hour, for this till and this permission.
    const [approval] = await rows<{ id: string }>(
      `insert into internal.manager_approvals (manager_id, branch_id, terminal_id, permission, expires_at)
       values ($1, $2, $3, 'change_payment_type', now() + interval '1 hour') returning id`,
      managerId,
      place.branchId,
      till.id,
    )
    const answer = await till.ask('change_payment_type', {
      saleId,
      method,
      reason: 'Wrong key',
      approval: { managerId, approvalId: approval!.id },
    })
    told.push(`correct to ${method}: ${answer.error ?? 'done'}`)
    if (!answer.ok) {
      // Only the credit limit may stand in the way. Sale and debt then stay as they were.
      expect(answer.error).toMatch(/limit/i)
      return
    }
    sale.method = method
    // Moving 80 from cash to the account adds 80 to the debt; the other way takes it off.
    sale.debtor.owes += method === 'account' ? sale.total : -sale.total
  }

  // Enough of everything for the whole day, but for phones: they go out, come back and are sold again.
  const stockOf = (name: Name) => (name === 'Phone' ? 6 : 5000)
  for (const place of places) {
    const ask = atDesk(office, place)
    const grvId = randomUUID()
    const lines = names.map((name) => ({
      id: randomUUID(),
      productId: products[name],
      name,
      quantity: stockOf(name),
      unitCost: 10,
    }))
    // Goods are first saved and then received, and the shelf counts them only after the second
    // step. Phones need a serial number for each piece.
    expect(await ask('save_goods_in', { id: grvId, number: grvId, lines })).toMatchObject({ ok: true })
    const captured = lines.map(({ id, name, quantity }) => ({
      lineId: id,
      ...(name === 'Phone' && { serials: Array.from({ length: quantity }, () => randomUUID()) }),
    }))
    expect(await ask('receive_goods', { grvId, captured })).toMatchObject({ received: true })
    for (const name of names) put(place, name, stockOf(name))
    const phones = await rows<{ id: string }>(
      'select id from stock_units where branch_id = $1',
      place.branchId,
    )
    // These are the ids of the stock units, not their serial numbers. Invoices, credits and
    // refunds name a phone by this id, so they are read after the goods have been received.
    place.phones = phones.map(({ id }) => id)
  }

  // An act listed more than once is picked more often: 3 of these 24 are payments, and 1 is the
  // void of an order.
  const acts = [
    ...[order, order, deliver, deliver, invoiceOrder, invoiceOrder, note, invoice, invoice, pay, pay, pay],
    ...[credit, credit, voidCredit, voidInvoice, voidNote, voidOrder],
    ...[sellOnAccount, sellOnAccount, sellOnAccount, takeBack, voidSale, correctPayment],
  ]
  for (let step = 0; step < STEPS; step++) {
    // Drawn anew at each step, so the first till is without a line about seven times in ten, and
    // its sales pile up until an upload finds it connected.
    tills[0]!.isOnline = random.chance(0.3)
    await random.pick(acts)()
    if (random.chance(0.5)) await upload()
  }
  // Nothing may be left waiting on a till, or the debts and shelves below could not agree.
  for (const till of tills) till.isOnline = true
  await upload()
  return { tenant, book, products, places, debtors, story: told.join(', ') }
}

it.each(SEEDS)(
  'owes, shelves and books agree after orders, invoices, payments, credits and voids (seed %i)',
  async (seed) => {
    const { tenant, book, products, places, debtors, story } = await play(randomFrom(seed))

    // The debt is worked out twice: by the database's own function, and from the documents.
    // `amount_paid` already counts allocated money, so allocations are added back to the payments.
    // An invoice of 100 and a payment of 150, with 100 allocated, gives 0 - 150 + 100 = -50.
    // Ordering by name matches the order in which the clients were made.
    const accounts = await rows<{ id: string; owes: number; open: number }>(
      `select
         id, internal.client_outstanding(id)::float as owes,
         ((select coalesce(sum(total_amount - amount_paid), 0) from sales_invoices
           where customer_id = client.id and voided_at is null)
          - (select coalesce(sum(amount), 0) from payments_received where customer_id = client.id)
          + (select coalesce(sum(part.amount), 0) from payment_allocations as part
             join payments_received as payment on payment.id = payment_id where customer_id = client.id))::float as open
       from fin_customers as client where tenant_id = $1 order by name`,
      tenant.id,
    )
    // Adding 0 turns -0 into 0, which `toEqual` would otherwise tell apart.
    expect(accounts, story).toEqual(
      debtors.map(({ id, owes }) => ({ id, owes: roundCents(owes) + 0, open: roundCents(owes) + 0 })),
    )

    // Everything is read in one statement. `amount` is credit less debit, so VAT charged on sales
    // comes out positive and VAT credited negative.
    const [books] = await rows(
      `with line as (
         select account_code as account, tax_code, credit - debit as amount
         from journal_lines join journal_entries as entry on entry.id = journal_entry_id join accounts on accounts.id = account_id
         where entry.book_id = $1)
       select
         (select balance::float from accounts where book_id = $1 and account_code = '1300') as debtors,
         (select sum(internal.client_outstanding(id))::float from fin_customers where tenant_id = $2)
           + (select sum(balance)::float from patron_accounts where customer_id = $2) as owed,
         (select sum(amount)::float from line where account = '2200') as vat,
         (select sum(amount)::float * 0.15 from line where tax_code = 'STD' and account <> '2200') as "vatOfSales",
         (select sum(balance)::float from accounts where book_id = $1 and account_code = '1310') as stock,
         (select sum(quantity * average_cost)::float from branch_stock join branches on branches.id = branch_id
          where customer_id = $2) as worth,
         (select count(*)::float from journal_entries where book_id = $1) as journals`,
      book,
      tenant.id,
    )
    const { debtors: due, owed, vat, vatOfSales, stock, worth, journals } = books as Record<string, number>
    // Each journal may be off by a cent through rounding, with one cent on top: 200 journals allow
    // 2.01.
    const rounding = 0.01 * journals! + 0.01
    // No such allowance for debts: the ledger must match what clients and patrons owe to within
    // half a cent.
    expect(due, story).toBeCloseTo(owed!, 2)
    expect(Math.abs(vat! - vatOfSales!), story).toBeLessThan(rounding)
    expect(Math.abs(stock! - worth!), story).toBeLessThan(rounding)
    expect(await rows('select reason from internal.unposted_sources'), story).toEqual([])

    const shelves = await rows(
      `select branch_id as branch, product_id as product, quantity::float as stock,
         (select count(*)::int from stock_units as unit where unit.branch_id = branch_stock.branch_id
          and unit.product_id = branch_stock.product_id and status = 'in_stock') as units
       from branch_stock
       join branches on branches.id = branch_id where customer_id = $1 and product_id = any ($2) order by 1, 2`,
      tenant.id,
      names.map((name) => products[name]),
    )
    // Phones must also have as many units in stock as the shelf counts, and the other goods none
    // at all.
    const seen = places.flatMap(({ branchId, holds }) =>
      names.map((name) => ({
        branch: branchId,
        product: products[name],
        stock: holds[name],
        units: name === 'Phone' ? holds[name] : 0,
      })),
    )
    // The query sorts by branch and product id, so the expected rows are put in the same order
    // before they are compared.
    const inOrder = (a: (typeof seen)[number], b: (typeof seen)[number]) =>
      a.branch.localeCompare(b.branch) || a.product.localeCompare(b.product)
    expect(shelves, story).toEqual(seen.sort(inOrder))

    // Each row found is a fault, so an empty list passes. Numbers 1, 2 and 4 make a gap, as there
    // are three of them and the highest is 4. Invoices that come from till sales are left out of
    // that check. An invoice may not be paid beyond its total, nor a payment allocated beyond its
    // amount.
    const faults = await rows(
      `with numbered as (
         select 'invoice' as document, invoice_number as number from sales_invoices where book_id = $1 and client_sale_id is null
         union all
         select 'credit note', credit_note_number from credit_notes where book_id = $1 and credit_note_number like 'CRN-%')
       select document || 's with a gap' as fault from numbered group by document
       having count(*) <> count(distinct number) or count(*) <> max(split_part(number, '-', 2)::integer)
       union all
       select 'settled beyond its total: ' || invoice_number from sales_invoices
       where book_id = $1 and (amount_paid > total_amount or amount_paid < 0)
       union all
       select 'spent twice: ' || payment.id from payments_received as payment join payment_allocations as part on payment_id = payment.id
       where book_id = $1 group by payment.id having sum(part.amount) > payment.amount`,
      book,
    )
    expect(faults, story).toEqual([])
  },
  MOST_MS,
)
