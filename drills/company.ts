/*
 * Builds a company in a test backend and makes the sales its tills send. openCompany adds
 * branches, gives the last a book of its own, prepares each book once and returns stores whose
 * tills start with empty queues. From there sell fills a basket, spreads its total over payments,
 * shapes a sync item and queues the request on the till. Nothing reaches the backend until that
 * queue is worked off, yet the shift's totals rise at once and so run ahead of it. Baskets and
 * payments are drawn from the Random passed in, while ids are fresh on each run.
 */
import { randomUUID } from 'node:crypto'
import { expect } from 'vitest'
import { roundCents } from '@/shared/money'
import { asker, newSale, type openShop } from '../backend/functions/sync-terminal-data/fixtures'
import type { SaleItem } from '../backend/functions/sync-terminal-data/sales/syncSale'
import { type Backend, type Client, type Tenant, trustDevice } from '../backend/testing'
import type { Random } from './random'
import type { Shift, Shop, Till } from './tillDays'

export interface Book {
  id: string
  /** By their codes. */
  accounts: Record<string, string>
  clients: string[]
  supplier: string
  /** With petty cash. */
  box: string
}

export interface Store extends Shop {
  tills: Till[]
  book: Book
}

/** When the first is due. It is paid each week. */
export const RENT_FROM = '2026-01-05'

type Read = ReturnType<typeof readerOf>

const readerOf = (backend: Backend) => {
  const rows = async <Found>(text: string, ...params: unknown[]) =>
    (await backend.context.db.query<Found>(text, params)).rows
  return {
    rows,
    // The query has to find a row: on an empty result, reading the id throws a TypeError and the
    // setup stops there.
    idOf: async (text: string, ...params: unknown[]) => (await rows<{ id: string }>(text, ...params))[0]!.id,
  }
}

/**
 * Call it once for each book. It inserts rent, clients, supplier and petty cash without looking
 * for earlier ones, so a second call would try to add them all again.
 */
async function openBook({ rows, idOf }: Read, tenant: Tenant, id: string): Promise<Book> {
  const accounts = await rows<{ id: string; code: string }>(
    'select id, account_code as code from accounts where book_id = $1',
    id,
  )
  // The join yields one line for each of the two accounts, and the cases mirror each other: 6200
  // gets debit 800 and credit 0, 2400 gets debit 0 and credit 800. Both accounts must exist in the
  // book, or the journal would lack a side.
  await rows(
    `with rent as (
       insert into recurring_journals (book_id, name, frequency, next_run_date) values ($1, 'Rent', 'weekly', $2) returning id)
     insert into recurring_journal_lines (recurring_journal_id, account_id, debit, credit)
     select rent.id, accounts.id, case account_code when '6200' then 800 else 0 end, case account_code when '6200' then 0 else 800 end
     from rent, accounts where book_id = $1 and account_code in ('6200', '2400')`,
    id,
    RENT_FROM,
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

/** Two stores with the company's first book, and one with a book of its own. The first has two tills. */
export async function openCompany(
  backend: Backend,
  office: Client,
  { tenant, cola, bread, client }: Awaited<ReturnType<typeof openShop>>,
) {
  const read = readerOf(backend)
  const { rows, idOf } = read
  // Has to agree with fillBasket, which sells bread with a VAT of 0.
  await rows(`update products set vat_type = 'zero' where id = $1`, bread)
  await rows('delete from branch_stock where branch_id = $1', tenant.branchId)
  const places = [{ branchId: tenant.branchId, terminalId: tenant.terminalId }]
  for (const code of ['B', 'C']) {
    const branchId = await idOf(
      'insert into branches (customer_id, name, code) values ($1, $2, $2) returning id',
      tenant.id,
      code,
    )
    // The terminal is looked up, not inserted: by now the new branch must already have one, or
    // idOf throws.
    places.push({
      branchId,
      terminalId: await idOf('select id from terminals where branch_id = $1', branchId),
    })
  }
  // The book goes to the third place, branch C. The branches' book ids are read only after this
  // call, so that C's store gets the new book.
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
    // Stores that share a book also share one Book object, and its rent and clients are inserted
    // only for the first of them.
    if (!books.has(bookId)) books.set(bookId, await openBook(read, tenant, bookId))
    const store: Store = { tenant: { ...tenant, ...place }, cola, bread, tills: [], book: books.get(bookId)! }
    const terminals = [place.terminalId]
    if (stores.length === 0) {
      const second = `insert into terminals (branch_id, terminal_code) values ($1, 'T2') returning id`
      terminals.push(await idOf(second, place.branchId))
    }
    for (const id of terminals) {
      // The terminal id is overridden because the store's tenant names only its first terminal;
      // without this the second till would get the identity of the first.
      const identity = await trustDevice(backend, { ...store.tenant, terminalId: id })
      store.tills.push({ id, ask: asker(client, { terminalAuth: identity }), waiting: [], isOnline: true })
    }
    stores.push(store)
  }
  // Runs after the loops, when all branches exist and the first one's stock rows have been
  // deleted.
  await rows('select create_missing_stock($1)', tenant.id)
  return { stores, books: [...books.values()] }
}

type Basket = ReturnType<typeof fillBasket>

/**
 * Prices include VAT, so the tax is taken out of a line, not added to it: 2 at 11.50 make 23.00,
 * and 23.00 * 15 / 115 is 3.00. Lines with a quantity of 0 are dropped; the 1 added to the cola
 * keeps the basket from being empty.
 */
export function fillBasket(shop: Shop, random: Random) {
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
  return { lines, total, tax }
}

export interface Part {
  payment_method: string
  amount: number
}

/** A basket as its till sends it. */
export function saleOf(
  till: Till,
  shop: Shop,
  { lines, total, tax }: Basket,
  parts: readonly Part[],
  sale: Partial<SaleItem['sale']>,
): SaleItem {
  // A basket line's subtotal includes tax, but the sale's does not: a total of 23.00 with 3.00 tax
  // gives 20.00. At least one part is needed, since a single payment names the method. The
  // caller's fields come last and win over those set here.
  const item = newSale(shop, {
    terminal_id: till.id,
    subtotal: roundCents(total - tax),
    total_amount: total,
    tax_amount: tax,
    payment_method: parts.length > 1 ? 'split' : parts[0]!.payment_method,
    offline_sync_status: 'pending',
    ...sale,
  })
  // The tax of a line served only to add up the basket's tax, and is left out of what is sent.
  item.sale_items = lines.map(({ tax: _, ...line }) => line)
  item.order_items = []
  item.pos_payments = parts.map((part) => ({ id: randomUUID(), ...part }))
  return item
}

/** A basket that was paid in cash, otherwise, in parts or on account. */
export function sell(till: Till, shop: Shop, shift: Shift, random: Random, created_at: string): void {
  const basket = fillBasket(shop, random)
  const { total } = basket
  const isOnAccount = random.chance(0.15)
  // For a total of 23.00, a third gives 7.67 in cash and 15.33 otherwise. With cash of 0 or the
  // full total, one part is 0 and is filtered out, which leaves a single payment.
  const cash = isOnAccount ? 0 : random.pick([0, total, total, roundCents(total / 3)])
  const other = isOnAccount ? 'account' : random.pick(['card', 'card', 'eft'])
  const parts = [
    { payment_method: 'cash', amount: cash },
    { payment_method: other, amount: roundCents(total - cash) },
  ].filter(({ amount }) => amount !== 0)
  // The shop must be a Store, since a plain Shop has no book to draw from. The draw happens for
  // every sale, also when no client is charged.
  const clientId = random.pick((shop as Store).book.clients)
  const item = saleOf(till, shop, basket, parts, {
    cash_session_id: shift.sessionId,
    tip_amount: cash === 0 && other === 'card' ? random.pick([0, 10]) : 0,
    created_at,
    patron_id: isOnAccount ? clientId : null,
  })
  shift.sales++
  shift.cash += cash
  // The item is built outside the closure, so sending it twice repeats the same ids.
  till.waiting.push(() => till.ask('sync_sale', { item }))
  // Queued behind its sale, to which the charge refers. The charge's id is derived from the
  // sale's, so it too stays the same when sent again.
  if (isOnAccount) till.waiting.push(() => chargeClient(till, clientId, item))
}

/** What a client of the books took on account is an invoice. */
export const chargeClient = (till: Till, clientId: string, { client_sale_id, sale }: SaleItem) =>
  till.ask('charge_patron_account', {
    accountId: `fc:${clientId}`,
    amount: sale.total_amount!,
    clientChargeId: `chg_${client_sale_id}`,
    saleClientId: client_sale_id,
  })
