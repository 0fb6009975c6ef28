/*
 * Checks on a temporary database that the demonstration catches up after days of silence and that
 * the books are sound afterwards. The one test moves all times back, plants a sale of a person's
 * own, trades on and inspects the result, then trades on again to see that hardly anything is
 * added. The database is shared, so each step builds on the one before.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Database } from '../db/database'
import { openTemporary } from '../db/folder'
import { DEMO_BOOK_ID, RESTAURANT } from './company'
import { shiftTimes } from './shift'
import { SOUNDNESS } from './soundness'
import { tradeOn } from './tradeOn'

let db: Database
beforeAll(async () => {
  db = await openTemporary()
})
afterAll(() => db.close())

const rows = async (text: string, ...params: unknown[]) => (await db.query(text, params)).rows

it('finishes and closes the days that nobody looked at, and leaves what people have typed', async () => {
  // Makes the database look as if nobody had opened it for three days.
  await db.transaction((sql) => shiftTimes(sql, -3))
  // An unpaid sale on one of the days about to be closed: it has to survive as it is.
  await rows(
    `insert into sales (branch_id, client_sale_id, total_amount, payment_status, order_status, created_at)
     values ($1, 'typed by a person', 38, 'pending', 'pending', now() - interval '2 days')`,
    RESTAURANT.id,
  )
  await tradeOn(db)
  // Of the past days only the last two are looked at, and today has no closure yet. More than
  // seven sales is what the minimum of eight for a day promises.
  expect(
    await rows(
      `select trading_date - internal.day_of(now()) as day, status, transaction_count > 7 as "isBusy" from day_end_closures
       where branch_id = $1 and trading_date > internal.day_of(now()) - 3 order by trading_date`,
      RESTAURANT.id,
    ),
  ).toEqual([-2, -1].map((day) => ({ day, status: 'closed', isBusy: true })))
  expect(await rows(`select payment_status from sales where client_sale_id = 'typed by a person'`)).toEqual([
    { payment_status: 'pending' },
  ])
  expect(await rows('select * from internal.unposted_sources')).toEqual([])
  expect(
    await rows(
      `select found from jsonb_array_elements(ledger_audit($1) -> 'equations') as found
       where not (found -> 'is_equal')::boolean`,
      DEMO_BOOK_ID,
    ),
  ).toEqual([])
  // Each query returns what breaks its rule, so an empty result is a pass. The rule is compared
  // along with it so that a failure shows its name.
  for (const [rule, faults] of SOUNDNESS) expect([rule, await rows(faults)]).toEqual([rule, []])

  // Counted before the second run, which should find the past days closed and today traded up to
  // now.
  const before = await rows('select count(*) from sales')
  await tradeOn(db)
  // A minute may have passed in which somebody bought something.
  const after = await rows('select count(*) from sales')
  expect((after[0]!.count as number) - (before[0]!.count as number)).toBeLessThan(3)
})
