/*
 * Holds two reports against the day's receipts in the books: the manager's branch figures and the
 * sales report that a till asks for. takingsOf sums the receipts once, in cents, and both reports
 * are compared with those sums.
 */
import { expect } from 'vitest'
import { type MonthBooks, takingsOf } from './books'
import type { Day } from './calendar'
import type { Store } from './company'
import { rand } from './money'

interface Figures {
  trading_date: Day
  sales: { total: number; count: number }
  refunds: { total: number }
}

/** What the manager sees before the tills are counted, and what his tills say. */
export async function expectCommandCentre(store: Store, books: MonthBooks, day: Day): Promise<void> {
  // While a till still has something waiting, the backend can't know of it and the sums would
  // differ, so the day is passed over.
  const told = store.tills.every(({ waiting }) => waiting.length === 0)
  if (!told) return
  const receipts = books.receipts.filter((receipt) => receipt.store === store.name && receipt.day === day)
  const { total, sales, slips, refunds, vat, discount, tips } = takingsOf(receipts)
  const { data } = await store.manager
    .client!.rpc('branch_figures', { _branch_id: store.branchId })
    .throwOnError()
  expect(data as unknown as Figures, `${store.name} on ${day}`).toMatchObject({
    trading_date: day,
    sales: { total: rand(total), count: sales },
    refunds: { total: rand(-refunds) },
  })
  // The count here is of slips, while the manager's figures count sales.
  const { totals } = await store.tills[0]!.ask('read_sales_report', { from: day, to: day })
  expect(totals).toMatchObject({
    ...{ count: slips, total: rand(total), vat: rand(vat), discount: rand(discount), tips: rand(tips) },
    subtotal: rand(total - vat),
  })
}
