import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { roundCents } from '@/shared/money'
import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { asker, newSale, openShop } from '../backend/functions/sync-terminal-data/fixtures'
import {
  type Backend,
  type Client,
  clientFor,
  startServerBackend,
  startTestBackend,
  type Tenant,
  trustDevice,
} from '../backend/testing'
import { openBank } from './bank'
import { balancesOf, type Closed, faultsOf, readSums } from './bookSums'
import { type Random, randomFrom } from './random'
import { isLong, seedsToPlay } from './settings'
import {
  closeDay,
  payOut,
  type Shift,
  type Shop,
  send,
  settleLateSales,
  type Till,
  trade,
  voidCountedSale,
} from './tillDays'

/*
 * Three stores sell into two books for a week, while their office invoices, pays, claims, corrects and reverses, and closes
 * periods and VAT returns behind itself. Tills bring sales of days that are shut, answers are lost, and people do the same
 * thing in the same moment. In the end the books say what stores, clients, suppliers, shelves and boxes say.
 */
const SEEDS = seedsToPlay(2)
const DAYS = 6
/** Of each book, for each day. */
const ACTS = isLong ? 12 : 6

let backend: Backend
beforeAll(async () => {
  backend = await (process.env.DATABASE_URL ? startServerBackend() : startTestBackend())
})
afterAll(() => backend.close())

const rows = async <Found = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Found>(text, params)).rows
const idOf = async (text: string, ...params: unknown[]) =>
  (await rows<{ id: string }>(text, ...params))[0]!.id

interface Store extends Shop {
  tills: Till[]
  book: Book
}

interface Book {
  id: string
  accounts: Record<string, string>
  clients: string[]
  supplier: string
  box: string
}

async function openBook(tenant: Tenant, id: string): Promise<Book> {
  const accounts = await rows<{ id: string; code: string }>(
    'select id, account_code as code from accounts where book_id = $1',
    id,
  )
  const clients = []
  for (const name of ['Thandi', 'Pieter']) {
    clients.push(
      await idOf(
        `insert into fin_customers (tenant_id, customer_id, name, credit_limit) values ($1, $1, $2, 1000000) returning id`,
        tenant.id,
        name,
      ),
    )
  }
  return {
    id,
    accounts: Object.fromEntries(accounts.map((account) => [account.code, account.id])),
    clients,
    supplier: await idOf(
      `insert into fin_suppliers (tenant_id, book_id, name) values ($1, $2, 'Dairy') returning id`,
      tenant.id,
      id,
    ),
    box: await idOf(
      `insert into petty_cash_accounts (book_id, name, current_balance) values ($1, 'Office', 500) returning id`,
      id,
    ),
  }
}

/** Two stores with the company's first book, and one with a book of its own. */
async function openCompany(
  office: Client,
  { tenant, cola, bread, client }: Awaited<ReturnType<typeof openShop>>,
) {
  await rows(`update products set vat_type = 'zero' where id = $1`, bread)
  await rows('delete from branch_stock where branch_id = $1', tenant.branchId)
  const places = [{ branchId: tenant.branchId, terminalId: tenant.terminalId }]
  for (const code of ['B', 'C']) {
    const branchId = await idOf(
      'insert into branches (customer_id, name, code) values ($1, $2, $2) returning id',
      tenant.id,
      code,
    )
    places.push({
      branchId,
      terminalId: await idOf('select id from terminals where branch_id = $1', branchId),
    })
  }
  const own = { id: randomUUID(), name: 'Own', customerId: tenant.id, scopeType: 'branch' }
  const { data } = await office.functions.invoke('create-accounting-book', {
    body: { ...own, branchId: places[2]!.branchId },
  })
  expect(data).toMatchObject({ ok: true })
  for (const { branchId } of places) await rows('select internal.equip_branch($1)', branchId)
  const books = new Map<string, Book>()
  const stores: Store[] = []
  for (const place of places) {
    const bookId = await idOf('select book_id as id from branches where id = $1', place.branchId)
    if (!books.has(bookId)) books.set(bookId, await openBook(tenant, bookId))
    const store: Store = { tenant: { ...tenant, ...place }, cola, bread, tills: [], book: books.get(bookId)! }
    for (const terminalId of [
      place.terminalId,
      await idOf(
        `insert into terminals (branch_id, terminal_code) values ($1, 'T2') returning id`,
        place.branchId,
      ),
    ]) {
      const identity = await trustDevice(backend, { ...store.tenant, terminalId })
      store.tills.push({
        id: terminalId,
        ask: asker(client, { terminalAuth: identity }),
        waiting: [],
        isOnline: true,
      })
    }
    stores.push(store)
  }
  await rows('select create_missing_stock($1)', tenant.id)
  return { stores, books: [...books.values()] }
}

/** A basket that was paid in cash, otherwise, in parts or on account. */
function sell(till: Till, shop: Shop, shift: Shift, random: Random, created_at: string): void {
  const store = shop as Store
  const lines = [
    {
      product_id: shop.cola,
      quantity: 1 + random.upTo(4),
      unit_price: (1000 + random.upTo(9000)) / 100,
      vat: 15,
    },
    { product_id: shop.bread, quantity: random.upTo(3), unit_price: 18.99, vat: 0 },
  ].flatMap(({ vat, ...line }) => {
    const subtotal = roundCents(line.quantity * line.unit_price)
    return line.quantity > 0
      ? [{ id: randomUUID(), ...line, subtotal, tax: roundCents((subtotal * vat) / (100 + vat)) }]
      : []
  })
  const total = roundCents(lines.reduce((sum, { subtotal }) => sum + subtotal, 0))
  const tax = roundCents(lines.reduce((sum, line) => sum + line.tax, 0))
  const isOnAccount = random.chance(0.15)
  const cash = isOnAccount ? 0 : random.pick([0, total, total, roundCents(total / 3)])
  const other = isOnAccount ? 'account' : random.pick(['card', 'card', 'eft', 'wallet'])
  const parts = [
    { payment_method: 'cash', amount: cash },
    { payment_method: other, amount: roundCents(total - cash) },
  ].filter(({ amount }) => amount !== 0)
  const clientId = random.pick(store.book.clients)
  const item = newSale(shop, {
    terminal_id: till.id,
    cash_session_id: shift.sessionId,
    subtotal: roundCents(total - tax),
    total_amount: total,
    tax_amount: tax,
    tip_amount: cash === 0 && other === 'card' ? random.pick([0, 10]) : 0,
    payment_method: parts.length > 1 ? 'split' : parts[0]!.payment_method,
    created_at,
    offline_sync_status: 'pending',
    patron_id: isOnAccount ? clientId : null,
  })
  item.sale_items = lines.map(({ tax: _, ...line }) => line)
  item.order_items = []
  item.pos_payments = parts.map((part) => ({ id: randomUUID(), ...part }))
  shift.sales++
  shift.cash += cash
  till.waiting.push(() => till.ask('sync_sale', { item }))
  if (!isOnAccount) return
  const charge = {
    accountId: `fc:${clientId}` as const,
    amount: total,
    clientChargeId: `chg_${item.client_sale_id}`,
    saleClientId: item.client_sale_id,
  }
  till.waiting.push(() => till.ask('charge_patron_account', charge))
}

/** Who works for a book, each with his own luck: they all do so at the same time, in an order that nobody draws. */
async function keepBook(
  person: Client,
  stores: Store[],
  random: Random,
  days: readonly TradingDate[],
  say: (deed: string) => void,
): Promise<void> {
  const { book } = stores[0]!
  const day = () => random.pick(days)
  const amount = () => (100 + random.upTo(100_000)) / 100
  /** He hears no answer, or presses twice. */
  const insist = async <Answer>(ask: () => PromiseLike<Answer>) => {
    const answers = await Promise.all(random.chance(0.3) ? [ask(), ask()] : [ask()])
    if (random.chance(0.2)) answers.push(await ask())
    return answers
  }
  const sales = (body: Record<string, unknown>) =>
    insist(async () => {
      const { data, error } = await person.functions.invoke('sales-documents', { body })
      expect(error ? await error.context.json() : data).toMatchObject({ ok: true })
    })

  const acts = {
    async invoice() {
      const id = randomUUID()
      const lines = [
        { description: 'Catering', quantity: 1 + random.upTo(5), unit_price_excl: amount(), vat_rate: 15 },
        { description: 'Loaves', quantity: 1 + random.upTo(5), unit_price_excl: 18.99, vat_rate: 0 },
      ].slice(random.upTo(2))
      const header = {
        invoiceId: id,
        bookId: book.id,
        clientId: random.pick(book.clients),
        invoiceDate: day(),
      }
      const branchId = random.pick(stores).tenant.branchId
      await sales({
        action: 'invoice',
        ...header,
        branchId,
        lines: lines.map((line) => ({ ...line, discount_percent: 0 })),
      })
      if (random.chance(0.3)) await sales({ action: 'void', document: 'invoice', id, reason: 'Mistake' })
    },
    receive: () =>
      sales({
        action: 'receive_money',
        paymentId: randomUUID(),
        bookId: book.id,
        clientId: random.pick(book.clients),
        amount: amount(),
        method: random.pick(['cash', 'eft', 'card']),
        date: day(),
        allocations: [],
      }),
    async buy() {
      const { tenant, cola, bread } = random.pick(stores)
      const ask = asker(person, { branchId: tenant.branchId })
      const grvId = randomUUID()
      const lines = [cola, bread].map((productId) => ({
        id: randomUUID(),
        productId,
        name: 'Goods',
        quantity: 1 + random.upTo(50),
        unitCost: (500 + random.upTo(500)) / 100,
      }))
      const voucher = { id: grvId, number: grvId, supplierId: book.supplier, lines }
      expect(await ask('save_goods_in', voucher)).toMatchObject({ ok: true })
      await insist(() => ask('receive_goods', { grvId, captured: lines.map(({ id }) => ({ lineId: id })) }))
    },
    async bill() {
      const { data } = await person
        .rpc('uninvoiced_deliveries', { _supplier_id: book.supplier })
        .throwOnError()
      const deliveries = data.filter(() => random.chance(0.7))
      const net = roundCents(
        deliveries.reduce((sum, delivery) => sum + Number(delivery.amount), 0) + amount(),
      )
      const vat = roundCents(net * 0.15)
      const invoice = {
        id: randomUUID(),
        book_id: book.id,
        supplier_id: book.supplier,
        invoice_date: day(),
        total_cost: roundCents(net + vat),
        vat_amount: vat,
      }
      await insist(() =>
        person
          .rpc('record_purchase_invoice', {
            _invoice: invoice,
            _deliveries: deliveries.map(({ id }) => id),
            _expense_account_id: book.accounts[random.pick(['6800', '1180'])]!,
          })
          .throwOnError(),
      )
    },
    paySupplier: () =>
      person
        .from('creditor_payments')
        .insert({
          book_id: book.id,
          supplier_id: book.supplier,
          amount: amount(),
          method: random.pick(['EFT', 'Cash']),
          payment_date: day(),
        })
        .throwOnError(),
    spend: () =>
      person
        .from('petty_cash_transactions')
        .insert({
          petty_cash_account_id: book.box,
          transaction_date: `${day()}T12:00:00+02:00`,
          amount: 1 + random.upTo(50),
          transaction_type: random.pick(['expense', 'expense', 'replenishment']),
        })
        .throwOnError(),
    async claim() {
      const id = randomUUID()
      const paid = amount()
      const claim = {
        id,
        book_id: book.id,
        amount: paid,
        vat_amount: roundCents((paid * 15) / 115),
        expense_date: day(),
      }
      await person
        .from('expense_claims')
        .insert({ ...claim, account_id: book.accounts['6600'] })
        .throwOnError()
      const settle = (_status: string, _reason?: string) =>
        insist(() => person.rpc('settle_expense_claim', { _claim_id: id, _status, _reason }).throwOnError())
      await settle('approved')
      if (random.chance(0.3)) await settle('rejected', 'Private')
    },
    async journal() {
      const id = randomUUID()
      const worth = amount()
      const tax_code = random.pick(['INP', null])
      const vat = tax_code ? roundCents(worth * 0.15) : 0
      const answers = await insist(() =>
        person.rpc('post_journal', {
          _book_id: book.id,
          _entry: { id, entry_date: day(), description: 'Cleaning' },
          _lines: [
            { account: '6800', amount: worth, tax_code },
            { account: '1400', amount: vat, tax_code },
            { account: '2300', amount: -worth - vat },
          ],
        }),
      )
      if (answers[0]!.error) {
        expect(answers[0]!.error.message).toMatch(/is closed|is finalised/)
        return
      }
      if (random.chance(0.5)) return
      const undone = await insist(() =>
        person.rpc('reverse_journal', { _entry_id: id, _reason: 'Twice' }).throwOnError(),
      )
      expect(new Set(undone.map(({ data }) => data)).size).toBe(1)
    },
  }
  for (let act = 0; act < ACTS; act++) {
    const name = random.pick(Object.keys(acts) as (keyof typeof acts)[])
    say(name)
    await acts[name]()
  }
}

/** One day at a store: its tills sell, some of it is brought back, and in the evening the day is closed, mostly. */
async function runStore(office: Client, store: Store, random: Random, day: TradingDate): Promise<void> {
  const { book } = store
  const payments = [
    {},
    { p_kind: 'banking' },
    { p_petty_cash_account_id: book.box },
    { p_expense_account_id: book.accounts['6500'] },
    { p_kind: 'supplier', p_supplier_id: book.supplier },
  ]
  for (const till of store.tills) {
    till.isOnline = random.chance(0.7)
    if (till.isOnline) await rows('update terminals set last_activity = now() where id = $1', till.id)
    trade(till, store, random, day, {
      sell,
      payOut: (at, shop, shift, luck, tradingDate) =>
        payOut(at, shop, shift, luck, tradingDate, luck.pick(payments)),
    })
  }
  await Promise.all(store.tills.map((till) => send(till, random)))
  if (random.chance(0.5)) await voidCountedSale(backend, office, store, random)
  if (random.chance(0.5)) await takeBack(office, store, random)
  if (random.chance(0.9)) await closeDay(office, store, random, day)
  if (random.chance(0.5)) await settleLateSales(backend, office, store, random)
}

async function takeBack(office: Client, { tenant }: Store, random: Random): Promise<void> {
  const sold = random.pick(
    await rows<{ sale: string; line: string }>(
      `select sale_id as sale, line.id as line from sale_items as line join sales on sales.id = sale_id
       where branch_id = $1 and payment_status = 'completed' and total_amount > 0 and line.quantity > 0
         and not exists (select from refunds where original_sale_id = sale_id)
         and not exists (
           select from late_sales_reconciliation_queue as late where late.sale_id = sales.id and status = 'awaiting_review')
       order by sales.created_at, line.id`,
      tenant.branchId,
    ),
  )
  if (!sold) return
  const body = {
    refundId: randomUUID(),
    branchId: tenant.branchId,
    originalSaleId: sold.sale,
    reason: 'Quality issue',
    tender: 'voucher',
    lines: [{ saleItemId: sold.line, quantity: 1 }],
  }
  for (let heard = false; !heard; heard = random.chance(0.8)) {
    expect((await office.functions.invoke('process-pos-refund', { body })).data).toMatchObject({ ok: true })
  }
}

async function play(random: Random) {
  const shop = await openShop(backend)
  const office = await clientFor(backend, shop.tenant.people.customer_admin)
  const { stores, books } = await openCompany(office, shop)
  const today = sastDateString()
  const days = Array.from({ length: DAYS }, (_, at) => addDays(today, at - DAYS))
  const told: string[] = []
  const closed: Closed[] = []

  const returns = new Map<string, string>()
  for (const { id } of books) {
    for (let at = 0; at <= DAYS; at += 2) {
      const period = { start_date: addDays(today, at - DAYS), end_date: addDays(today, at - DAYS + 1) }
      await office
        .from('fiscal_periods')
        .insert({ book_id: id, name: `Days ${at}`, ...period })
        .throwOnError()
    }
  }
  /** Shuts what has ended, while everybody goes on posting into it. */
  async function shut({ id }: Book, day: TradingDate, luck: Random) {
    if (luck.chance(0.5)) {
      const { data: ended } = await office
        .from('fiscal_periods')
        .select('id, start_date, end_date')
        .eq('book_id', id)
        .eq('is_closed', false)
        .lte('end_date', day)
        .order('start_date')
        .throwOnError()
      for (const period of ended.slice(0, 1)) {
        told.push(`close ${period.end_date}`)
        await office.from('fiscal_periods').update({ is_closed: true }).eq('id', period.id).throwOnError()
        closed.push({
          book: id,
          from: period.start_date,
          to: period.end_date,
          sums: await readSums(backend, id, period),
        })
      }
    }
    if (luck.chance(0.4)) await finalise(id, day)
  }
  const finalise = async (book: string, day: TradingDate) => {
    const from = addDays(returns.get(book) ?? addDays(days[0]!, -1), 1)
    if (from > day) return
    told.push(`return up to ${day}`)
    const _id = randomUUID()
    await office.rpc('create_vat_return', { _id, _book_id: book, _from: from, _to: day }).throwOnError()
    await Promise.all([0, 1].map(() => office.rpc('finalise_vat_return', { _id }).throwOnError()))
    returns.set(book, day)
  }

  const luckOf = () => randomFrom(random.upTo(2 ** 31))
  const banks = new Map(
    await Promise.all(books.map(async (book) => [book, await openBank(backend, office, book)] as const)),
  )
  for (const [at, day] of days.entries()) {
    for (const bank of banks.values()) await bank.write(random, day)
    await Promise.all([
      ...stores.map((store) => runStore(office, store, luckOf(), day)),
      ...books.flatMap((book) => {
        const own = stores.filter((store) => store.book === book)
        return [
          banks.get(book)!.reconcile(luckOf()),
          keepBook(office, own, luckOf(), days, (deed) => void told.push(deed)),
          at > 0 ? shut(book, days[at - 1]!, luckOf()) : null,
        ]
      }),
    ])
  }
  for (const store of stores) {
    for (const till of store.tills) {
      till.isOnline = true
      await rows('update terminals set last_activity = now() where id = $1', till.id)
    }
  }
  await Promise.all(stores.flatMap(({ tills }) => tills.map((till) => send(till, luckOf()))))
  for (const store of stores) {
    await settleLateSales(backend, office, store, random)
    const open = await rows<{ day: TradingDate }>(
      `select day::text from unnest($2::date[]) as day
       where not exists (select from day_end_closures where branch_id = $1 and trading_date = day and status <> 'reopened')
       order by day`,
      store.tenant.branchId,
      [...days, today],
    )
    for (const { day } of open) await closeDay(office, store, random, day, true)
  }
  for (const [{ id }, bank] of banks) {
    await bank.write(random, today)
    await bank.reconcile(random)
    await finalise(id, today)
  }
  return { banks, closed, story: told.join(', ') }
}

it.each(SEEDS)(
  'keeps two books that say what stores, clients, suppliers, shelves and boxes say (seed %i)',
  async (seed) => {
    const { banks, closed, story } = await play(randomFrom(seed))
    expect(await rows('select source_module, reason from internal.unposted_sources'), story).toEqual([])
    for (const [{ id }, { lines }] of banks) {
      expect(await faultsOf(backend, id), story).toEqual([])
      const { booked, known } = await balancesOf(backend, id)
      const banked = roundCents(lines.reduce((sum, { amount }) => sum + amount, 0))
      expect(booked, story).toEqual({ ...known, 'in the bank': banked })
    }
    for (const { book, from, to, sums } of closed) {
      expect(await readSums(backend, book, { start_date: from, end_date: to }), story).toEqual(sums)
    }
  },
  120_000,
)
