/*
 * Turns a business type into the ordered list of steps that fill a demonstration. The list is
 * built from the plan alone; the database and the demonstration are handed to a step when it runs.
 * What sales depend on comes first, then the past days from the oldest on, then today, and at the
 * end what is derived from the trade, such as the patrons' points.
 */
import type { DemoBusinessType } from '../../../src/shared/businessTypes'
import type { Sql } from '../../db/database'
import { invoiceDeliveries, openBooks, settleBooks } from './books'
import { addDepartment, equipStores } from './catalogue'
import type { Demonstration } from './company'
import { addClient, fillDesk } from './desk'
import { planOf } from './goods'
import { addPatrons, settlePatrons } from './patrons'
import { FIRST_DAY, tradePastDay, tradeToday } from './sales'
import { openStock, restock } from './stock'

/** Part of the filling, as long as a till may wait. One that answers true has to be taken again. */
export interface Step {
  /**
   * Not unique: 'stock', 'patrons' and 'finance' come up again later in the list.
   */
  phase: string
  // biome-ignore lint/suspicious/noConfusingVoidType: most have nothing to say
  run(sql: Sql, demo: Demonstration): Promise<boolean | void>
}

const WEEK = 7

/** All that a demonstration is filled with, in its order. */
export function fillingSteps(businessType: DemoBusinessType): Step[] {
  const { departments, stores } = planOf(businessType)
  // Makes one step for each planned store. The store is passed by its index because there is no
  // demonstration yet to take it from, so the demonstration must list at least as many stores as
  // the plan.
  const inStores = (
    phase: string,
    run: (sql: Sql, demo: Demonstration, index: number) => Promise<void>,
  ): Step[] => stores.map((_, index) => ({ phase, run: (sql, demo) => run(sql, demo, index) }))
  // Runs from -30 to -1. Day 0 is today, which tradeToday fills.
  const days = Array.from({ length: -FIRST_DAY }, (_, index) => FIRST_DAY + index)
  // All stores finish a day before the next one begins. Deliveries come on days -23, -16, -9 and
  // -2, ahead of that day's sales; day -30 has its opening stock instead.
  return [
    { phase: 'stores', run: equipStores },
    ...departments.map(
      (department, index): Step => ({
        phase: 'menu',
        run: (sql, demo) => addDepartment(sql, demo, department, index),
      }),
    ),
    { phase: 'patrons', run: addPatrons },
    { phase: 'finance', run: openBooks },
    ...inStores('stock', (sql, demo, store) => openStock(sql, demo, demo.stores[store]!, FIRST_DAY)),
    ...days.flatMap((day) => [
      ...(day > FIRST_DAY && (day - FIRST_DAY) % WEEK === 0
        ? inStores('stock', (sql, demo, store) => restock(sql, demo, demo.stores[store]!, day))
        : []),
      ...inStores('sales', (sql, demo, store) => tradePastDay(sql, demo, demo.stores[store]!, day)),
    ]),
    ...inStores('sales', (sql, demo, store) => tradeToday(sql, demo, demo.stores[store]!)),
    ...inStores('stock', (sql, demo, store) => fillDesk(sql, demo, demo.stores[store]!)),
    { phase: 'patrons', run: settlePatrons },
    { phase: 'finance', run: addClient },
    { phase: 'finance', run: invoiceDeliveries },
    { phase: 'finance', run: settleBooks },
  ]
}

/** From now on the company trains there. */
export async function leadTo(sql: Sql, homeId: string, id: string): Promise<void> {
  await sql.query('update customers set demo_tenant_id = $2 where id = $1', [homeId, id])
}
