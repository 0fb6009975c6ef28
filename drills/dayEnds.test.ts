/*
 * Plays several days of trade from a seed and then compares what the tills, the day ends and the
 * books say. Each day the tills trade and send in turn, after which voids, a day end and late
 * sales may or may not follow. Once the days are over, all tills come online and send what is
 * left, late sales are settled and days still open are closed. Only then does expectAgreement read
 * the database, because its sums hold only when nothing is waiting and no day is open.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { asker, openShop, type Shop } from '../backend/functions/sync-terminal-data/fixtures'
import { openBook } from '../backend/schema/openSchema'
import { type Backend, clientFor, startTestBackend, trustDevice } from '../backend/testing'
import { randomFrom } from './random'
import { MOST_MS, seedsToPlay } from './settings'
import { closeDay, send, settleLateSales, type Till, trade, voidCountedSale } from './tillDays'

/*
 * Three tills and an office over some days. Shifts change, run past midnight and lose their line; what a till does
 * arrives late, in its order, and sometimes twice. Tills are left out of day ends, days are closed anew, and sales are
 * voided whose drawer has been counted. In the end every sale is in one day end and in the books, and all cash is in one
 * bank deposit.
 */
const SEEDS = seedsToPlay(3)

const DAYS = 4
const TILLS = 3

/**
 * One backend serves all seeds. Each seed opens its own shop, and most checks filter by its
 * branch, but the one for unposted sources looks at the whole database.
 */
let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

const rows = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows
/**
 * Takes the first column of the first row, whatever its name, and turns it into a number. A null,
 * such as the sum of no rows, counts as 0.
 */
const sum = async (text: string, ...params: unknown[]) =>
  Number(Object.values((await rows(text, ...params))[0]!)[0] ?? 0)

it.each(SEEDS)(
  'closes days of three tills to the cent (seed %i)',
  async (seed) => {
    const random = randomFrom(seed)
    const shop = await openShop(backend)
    const { id: tenantId, branchId, terminalId, people } = shop.tenant
    await openBook(backend.context.db, tenantId, branchId)
    const office = await clientFor(backend, people.branch_manager)
    const tills: Till[] = []
    for (let at = 0; at < TILLS; at++) {
      // The first round uses the terminal that came with the shop; the later ones insert T2 and
      // T3.
      const [added] = at
        ? await rows<{ id: string }>(
            'insert into terminals (branch_id, terminal_code) values ($1, $2) returning id',
            branchId,
            `T${at + 1}`,
          )
        : [{ id: terminalId }]
      const identity = await trustDevice(backend, { ...shop.tenant, terminalId: added!.id })
      const ask = asker(shop.client, { terminalAuth: identity })
      tills.push({ id: added!.id, ask, waiting: [], isOnline: true })
    }

    const today = sastDateString()
    // Runs from four days ago to yesterday. The dates are compared as strings, which works because
    // year, month and day stand in that order.
    for (let day = addDays(today, -DAYS); day < today; day = addDays(day, 1)) {
      for (const till of tills) {
        // Decided anew for each till and day. An offline till still trades, but its last activity
        // is not refreshed.
        till.isOnline = random.chance(0.75)
        if (till.isOnline) await rows('update terminals set last_activity = now() where id = $1', till.id)
        trade(till, shop, random, day)
        await send(till, random)
      }
      // Voids can come before the day end as well as after it, so they meet both open and closed
      // days.
      if (random.chance(0.5)) await voidCountedSale(backend, office, shop, random)
      if (random.chance(0.9)) await closeDay(office, shop, random, day)
      if (random.chance(0.3)) await voidCountedSale(backend, office, shop, random)
      if (random.chance(0.5)) await settleLateSales(backend, office, shop, random)
    }
    for (const till of tills) {
      till.isOnline = true
      await rows('update terminals set last_activity = now() where id = $1', till.id)
      await send(till, random)
    }
    await settleLateSales(backend, office, shop, random)
    // Finds days without a closure and those whose closures were all reopened. Today is included
    // although the loop never trades on it, as a shift may run past midnight.
    const open = await rows<{ day: TradingDate }>(
      `select day::date::text from generate_series($2::date, $3::date, interval '1 day') as day
     where not exists (select from day_end_closures where branch_id = $1 and trading_date = day and status <> 'reopened')`,
      branchId,
      addDays(today, -DAYS),
      today,
    )
    for (const { day } of open) await closeDay(office, shop, random, day, true)
    await expectAgreement(shop)
  },
  MOST_MS,
)

async function expectAgreement({ tenant }: Shop): Promise<void> {
  const { branchId } = tenant
  // Sets three figures for each closed day side by side: the closure's revenue, the completed
  // sales, and the net credit those days' sales left on the two accounts. A sale of 23.00 with
  // 20.00 on one and 3.00 on the other is posted as 23.00.
  const days = await rows(
    `select trading_date::text as day, total_revenue as closed, transaction_count as number,
       (select coalesce(sum(total_amount), 0) from sales
        where branch_id = $1 and trading_date = closure.trading_date and payment_status = 'completed') as sold,
       (select coalesce(sum(credit - debit), 0)
        from sales join journal_entries as entry on source_id = sales.id::text
        join journal_lines on journal_entry_id = entry.id join accounts on accounts.id = account_id
        where sales.branch_id = $1 and trading_date = closure.trading_date and account_code in ('4100', '2200')) as posted
     from day_end_closures as closure where branch_id = $1 order by 1`,
    branchId,
  )
  expect(days.filter(({ closed, sold, posted }) => closed !== sold || sold !== posted)).toEqual([])
  expect(await rows('select reason from internal.unposted_sources')).toEqual([])
  const atFault = await rows(
    `select * from internal.daily_balances($1, $2, $3)
     where not (sales_vs_payments_ok and sales_vs_closure_ok and closure_vs_ledger_ok)`,
    branchId,
    addDays(sastDateString(), -DAYS),
    sastDateString(),
  )
  expect(atFault).toEqual([])

  const balance = (code: string) =>
    sum(
      'select balance from accounts join branches using (book_id) where branches.id = $1 and account_code = $2',
      branchId,
      code,
    )
  // Every shift closure must belong to a day end, except those skipped because their till was
  // offline.
  expect(
    await sum(
      'select count(*) from terminal_shift_closures where branch_id = $1 and day_end_id is null and closure_status <> $2',
      branchId,
      'skipped_offline',
    ),
  ).toBe(0)
  const drawers = await rows(
    `select sum(cash_counted) as counted, sum(cash_expected) as expected, sum(opening_float) as float
     from terminal_shift_closures where branch_id = $1`,
    branchId,
  )
  // Excess and shortfall are summed apart for each day end, so they don't cancel out. With floats
  // of 500, counts of 730 and 480 give 230 for the bank and 20 missing, not 210. The missing sum
  // is later subtracted from 0 because a bare minus would turn 0 into -0, which toEqual tells
  // apart.
  const [banked] = await rows<{ bank: number; missing: number }>(
    `select sum(coalesce(tills_counted, cash_counted)) as counted, sum(cash_expected) as expected, sum(opening_float) as float,
       sum(greatest(cash_counted - opening_float, 0)) as bank,
       sum(greatest(opening_float - cash_counted, 0)) as missing
     from day_end_closures where branch_id = $1`,
    branchId,
  )
  // Compares only counted, expected and float, the columns that the drawers' row has; bank and
  // missing are ignored here.
  expect([banked]).toMatchObject(drawers)
  const suspected = 'select reason from security_audit_log where branch_id = $1 and action_type = $2'
  expect(await rows(suspected, branchId, 'other_cash_expected')).toEqual([])
  // What their floats lack stands in the drawers' account until they are filled.
  expect([await balance('1010'), await balance('1100')]).toEqual([0 - banked!.missing, banked!.bank])
}
