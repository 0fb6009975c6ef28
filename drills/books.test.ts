import { afterAll, beforeAll, expect, it } from 'vitest'
import { roundCents } from '@/shared/money'
import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { asker, openShop } from '../backend/functions/sync-terminal-data/fixtures'
import {
  type Backend,
  type Client,
  clientFor,
  startServerBackend,
  startTestBackend,
} from '../backend/testing'
import { openBank } from './bank'
import { keepBook, openClosing } from './bookkeeping'
import { alarmsOf, balancesOf, faultsOf, readSums } from './bookSums'
import { openCompany, type Store, sell } from './company'
import { fork, type Random, randomFrom } from './random'
import { isLong, MOST_MS, seedsToPlay } from './settings'
import {
  closeDay,
  payOut,
  send,
  settleLateSales,
  someSale,
  takeBack,
  trade,
  voidCountedSale,
} from './tillDays'

/*
 * Three stores sell into two books for some days, while their office invoices, pays, claims, corrects and reverses, takes in what
 * the bank says, and shuts periods and VAT returns behind itself. Tills bring sales of days that are shut, answers are lost,
 * and people do the same thing in the same moment. In the end the books say what stores, clients, suppliers, shelves, boxes
 * and the bank say, and what was shut is as it was. On a server all of it happens in a database that an earlier release has made.
 */
const SEEDS = seedsToPlay(2)
const DAYS = isLong ? 6 : 4
/** Of each of the two who keep a book, for each day. */
const TASKS = isLong ? 8 : 3

let backend: Backend
beforeAll(async () => {
  backend = await (process.env.DATABASE_URL ? startServerBackend({ isRenewed: true }) : startTestBackend())
})
afterAll(() => backend.close())

const rows = async <Found = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Found>(text, params)).rows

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
      longestPause: 220,
      payOut: (at, shop, shift, luck, tradingDate) =>
        payOut(at, shop, shift, luck, tradingDate, luck.pick(payments)),
    })
  }
  await Promise.all(store.tills.map((till) => send(till, fork(random))))
  if (random.chance(0.5)) await voidCountedSale(backend, office, store, random)
  if (random.chance(0.5)) await takeBack(backend, office, store, random)
  if (random.chance(0.5)) await correctTender(store, random)
  if (random.chance(0.5)) await voidPayout(office, store, random)
  if (random.chance(0.9)) await closeDay(office, store, random, day)
  if (random.chance(0.5)) await settleLateSales(backend, office, store, random)
}

/** The cashier had pressed the wrong key, perhaps days ago. */
async function correctTender(store: Store, random: Random): Promise<void> {
  const { tenant, tills } = store
  const sale = await someSale(backend, store, random)
  if (!sale || !['cash', 'card'].includes(sale.method)) return
  const managerId = tenant.people.customer_admin.id
  const [approval] = await rows<{ id: string }>(
    `insert into internal.manager_approvals (manager_id, branch_id, terminal_id, permission, expires_at)
     values ($1, $2, $3, 'change_payment_type', now() + interval '1 hour') returning id`,
    managerId,
    tenant.branchId,
    sale.till,
  )
  const correction = {
    saleId: sale.id,
    method: sale.method === 'cash' ? 'card' : 'cash',
    reason: 'Wrong key',
    approval: { managerId, approvalId: approval!.id },
  } as const
  const till = tills.find(({ id }) => id === sale.till)!
  expect(await till.ask('change_payment_type', correction)).toMatchObject({ ok: true })
}

/** It was written down by mistake, and the drawer counted since. */
async function voidPayout(office: Client, { tenant }: Store, random: Random): Promise<void> {
  const payout = random.pick(
    await rows<{ id: string }>(
      `select id from drawer_payouts where branch_id = $1 and kind <> 'banking' order by trading_date, amount`,
      tenant.branchId,
    ),
  )
  if (!payout) return
  const ask = asker(office, { branchId: tenant.branchId })
  expect(await ask('void_drawer_payout', { payoutId: payout.id })).toMatchObject({ ok: true })
}

async function play(random: Random) {
  const shop = await openShop(backend)
  const office = await clientFor(backend, shop.tenant.people.customer_admin)
  const company = await openCompany(backend, office, shop)
  const today = sastDateString()
  const days = Array.from({ length: DAYS }, (_, at) => addDays(today, at - DAYS))
  const told: string[] = []
  const books = await Promise.all(
    company.books.map(async (book) => ({
      id: book.id,
      stores: company.stores.filter((store) => store.book === book),
      bank: await openBank(backend, office, book),
      closing: await openClosing(backend, office, book.id, days),
    })),
  )

  for (const [at, day] of days.entries()) {
    const yesterday = addDays(day, -1)
    if (at % 2 === 0) for (const { bank } of books) await bank.write(random, day)
    await Promise.all([
      ...company.stores.map((store) => runStore(office, store, fork(random), day)),
      ...books.flatMap(({ stores, bank, closing }) => [
        bank.reconcile(fork(random)),
        ...[0, 1].map(() =>
          keepBook(office, stores, fork(random), days, TASKS, (deed) => void told.push(deed)),
        ),
        random.chance(0.8) && closing.closePeriod(yesterday),
        random.chance(0.4) && closing.returnVat(yesterday, fork(random)),
      ]),
    ])
  }

  for (const till of company.stores.flatMap(({ tills }) => tills)) {
    till.isOnline = true
    await rows('update terminals set last_activity = now() where id = $1', till.id)
    await send(till, random)
  }
  for (const store of company.stores) {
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
  for (const { bank, closing } of books) {
    await bank.write(random, today)
    await bank.reconcile(random)
    await closing.returnVat(today)
  }
  return { books, today, story: told.join(', ') }
}

it.each(SEEDS)(
  'keeps two books that say what everybody else says (seed %i)',
  async (seed) => {
    const { books, today, story } = await play(randomFrom(seed))
    expect(await rows('select source_module, reason from internal.unposted_sources'), story).toEqual([])
    for (const { id, bank, closing } of books) {
      expect(await faultsOf(backend, id), story).toEqual([])
      expect(await alarmsOf(backend, id, addDays(today, -DAYS), today), story).toEqual([])
      const { booked, known } = await balancesOf(backend, id)
      const banked = roundCents(bank.lines.reduce((sum, { amount }) => sum + amount, 0))
      expect(booked, story).toEqual({ ...known, 'in the bank': banked })
      for (const period of closing.closed) {
        expect(await readSums(backend, id, period), story).toEqual(period.sums)
      }
    }
  },
  MOST_MS,
)
