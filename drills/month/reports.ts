/*
 * Compares the backend's reports on one month with figures worked out from the shopkeeper's own
 * books. The books are first reduced to expected totals; then report after report is fetched for
 * the same customer and days, its columns are added up, and the sums are held against those
 * totals. A mismatch is noted in a list that outlives the call, so one run shows them together.
 * The last line turns that list into a failure.
 */
import { expect } from 'vitest'
import { type Drawer, takingsOf, valid } from './books'
import type { Day } from './calendar'
import type { Company } from './company'
import { goodsNames } from './goods'
import { rand } from './money'
import type { Month } from './play'

/**
 * No value is both a number and a string, so a cell of this type passes the compiler wherever
 * either is wanted. It checks nothing at run time.
 */
type Row = Record<string, number & string>

const differences: string[] = []

/** Each report of a month says the same as the shopkeeper's own sums, as far as they speak of the same. */
export async function expectReports(
  { id, owner, stores, products }: Company,
  { books, suppliers, counted: drawers }: Month,
  from: Day,
  to: Day,
) {
  const read = async (report: string): Promise<Row[]> => {
    const { data } = await owner
      .rpc('run_report', { _report: report, _customer_id: id, _from: from, _to: to })
      .throwOnError()
    // This one is not collected: a report with anything undecided ends the whole comparison at
    // once, and the report's name stands in the message.
    expect(data, report).toMatchObject({ undecided: 0 })
    return (data as unknown as { rows: Row[] }).rows
  }
  // Adds up in hundredths, as the books do, and lets rand turn the result back. A missing or null
  // cell counts as zero. Counts take the same way: 3 transactions become 300 and have to come back
  // as 3 to equal month.sales.
  const sum = (rows: Row[], column: string) =>
    rand(rows.reduce((total, row) => total + (row[column] ?? 0) * 100, 0))
  const sums = (rows: Row[], ...columns: string[]) =>
    Object.fromEntries(columns.map((column) => [column, sum(rows, column)]))
  const same = (what: string, found: unknown, wanted: unknown) => {
    try {
      expect(found, what).toEqual(wanted)
    } catch {
      differences.push(`${what}: found ${JSON.stringify(found)}, wanted ${JSON.stringify(wanted)}`)
    }
  }

  const receipts = valid(books.receipts)
  const voided = books.receipts.filter(({ isVoid }) => isVoid)
  const month = takingsOf(receipts)
  // Refunds change their sign here, since the reports are expected to show them the other way
  // round from the books.
  const [total, vat, discount, refunds] = [month.total, month.vat, month.discount, -month.refunds].map(rand)
  const tenders = Object.fromEntries(
    Object.entries(month.tenders).map(([tender, amount]) => [tender, rand(amount)]),
  )
  const tips = rand(month.tips)
  const lines = receipts.reduce((all, receipt) => all + receipt.lines.length, 0)
  const cost = rand(
    receipts.reduce((all, { lines }) => all + lines.reduce((own, line) => own + line.cost, 0), 0),
  )

  const overview = await read('monthly-overview')
  same(
    'monthly-overview',
    sums(overview, 'txns', 'total', 'vat', 'discounts', 'refunds', ...Object.keys(tenders)),
    { txns: month.sales, total, vat, discounts: discount, refunds, ...tenders },
  )
  same('tender-report', sums(await read('tender-report'), 'total', ...Object.keys(tenders)), {
    total,
    ...tenders,
  })
  same('monthly-finance', sums(await read('monthly-finance'), 'total', 'vat'), { total, vat })
  // The cost of each line is rounded by itself.
  const near = (what: string, found: number, wanted: number) => {
    // Half a cent is allowed for each line sold: with 200 lines the two costs may lie up to 1.00
    // apart.
    if (Math.abs(found - wanted) > 0.005 * lines)
      differences.push(`${what}: found ${found}, wanted ${wanted}`)
  }
  near('monthly-finance cost', sum(await read('monthly-finance'), 'cost'), cost)
  const profit = await read('cogs-gp')
  near('cogs-gp cost', sum(profit, 'cost'), cost)
  same('cogs-gp', sum(profit, 'revenue'), rand(month.total - month.vat))
  const mix = await read('payment-mix')
  // Whole objects are compared, so a method that the books don't have is a difference too.
  same(
    'payment-mix',
    { ...Object.fromEntries(mix.map(({ method, amount }) => [method, amount])), tips: sum(mix, 'tips') },
    { ...tenders, tips },
  )
  const dvr = await read('dvr')
  same(
    'dvr',
    ['Discount', 'Refund', 'Void'].map((name) =>
      sum(
        dvr.filter(({ kind }) => kind === name),
        'amount',
      ),
    ),
    [discount, refunds, rand(voided.reduce((sum, { total }) => sum + total, 0))],
  )
  const categories = await read('sales-categories')
  same('sales-categories', sum(categories, 'revenue'), total)
  same(
    'sales-categories of combos',
    sum(
      categories.filter(({ category }) => category === 'Combos'),
      'revenue',
    ),
    rand(takingsOf(receipts.filter(({ isLunch }) => isLunch)).total),
  )
  const performance = await read('product-performance')
  // Quantities are compared as whole thousandths: units of 0.35 and 1.2 give 350 and 1200,
  // together 1550. Rounding after adding takes away what floating point leaves behind.
  const grams = (rows: number[]) => Math.round(rows.reduce((all, units) => all + units * 1000, 0))
  same(
    'product-performance',
    goodsNames.map((name) =>
      grams(performance.filter((row) => row.id === products[name]).map(({ units }) => units ?? 0)),
    ),
    goodsNames.map((name) =>
      receipts
        .flatMap((receipt) => receipt.lines)
        .reduce((all, line) => all + (line.name === name ? line.amount : 0), 0),
    ),
  )
  same('product-performance revenue', sum(performance, 'revenue'), total)
  same('hourly-sales', sum(await read('hourly-sales'), 'total'), total)
  same('daypart', sums(await read('daypart'), 'orders', 'total', 'vat', 'discount'), {
    ...{ orders: month.sales, total, vat, discount },
  })
  const staff = await read('sales-per-hour')
  same(
    'sales-per-hour',
    Object.fromEntries(staff.map(({ id, revenue }) => [id, revenue])),
    Object.fromEntries(
      [...new Set(receipts.map(({ cashierId }) => cashierId))].map((cashier) => [
        cashier,
        rand(takingsOf(receipts.filter(({ cashierId }) => cashierId === cashier)).total),
      ]),
    ),
  )
  const rates = await read('vat-detail')
  // These sums have been through rand already, so they are multiplied by 100 before it is applied
  // again: VAT of 15 and net of 100 make 11500, then 115, which must be the total.
  same('vat-detail', [sum(rates, 'vat'), rand((sum(rates, 'vat') + sum(rates, 'net')) * 100)], [vat, total])
  const summary = await read('sales-summary')
  same(
    'sales-summary',
    sums(summary, 'receipts', 'total', 'vat', 'discount', 'tip', 'cash', 'card', 'credited'),
    {
      ...{ receipts: month.slips, total, vat, discount, tip: tips, cash: tenders.cash, card: tenders.card },
      credited: rand(-month.credited),
    },
  )
  const branches = await read('branch-summary')
  // Compared store by store, because a sale booked to the wrong branch would leave the sum over
  // all branches unchanged.
  for (const { name, branchId } of Object.values(stores)) {
    const own = takingsOf(receipts.filter(({ store }) => store === name))
    same(
      `branch-summary ${name}`,
      sums(
        branches.filter((row) => row.branch_id === branchId),
        ...['orders', 'total', 'discounts', 'refunds'],
      ),
      {
        orders: own.sales,
        total: rand(own.total),
        discounts: rand(own.discount),
        refunds: rand(-own.refunds),
      },
    )
  }
  same('branches-to-date', sum(await read('branches-to-date'), 'month'), total)
  // A negative voucher amount counts as zero, so amounts of 500 and -200 make 500, not 300.
  same(
    'voucher-redemptions',
    sum(await read('voucher-redemptions'), 'discount'),
    rand(receipts.reduce((all, { tenders }) => all + Math.max(tenders.voucher ?? 0, 0), 0)),
  )
  const cashUps = await read('daily-cashup')
  const drawer = (of: keyof Drawer) => drawers.reduce((all, each) => all + Number(each[of]), 0)
  // The variance below is what was counted less what was expected, so a shortage is negative:
  // 95000 against 100000 gives -5000, which rand makes -50.
  const [expected, counted] = [drawer('expected'), drawer('counted')]
  same(
    'daily-cashup',
    sums(
      cashUps,
      'sales',
      'cash_expected',
      'cash_counted',
      'cash_variance',
      'card_counted',
      'refunds',
      'under_way',
    ),
    {
      ...{ sales: total, cash_expected: rand(expected), cash_counted: rand(counted) },
      ...{
        cash_variance: rand(counted - expected),
        card_counted: rand(drawer('card')),
        refunds,
        under_way: 0,
      },
    },
  )
  same('cashier-variance', sum(await read('cashier-variance'), 'variance'), rand(counted - expected))
  same('staff-performance', sums(await read('staff-performance'), 'orders', 'revenue', 'discount', 'tips'), {
    ...{ orders: month.sales, revenue: total, discount, tips },
  })
  const bought = await read('supplier-purchases')
  // A supplier who delivered nothing must be absent from the report, as a row with a zero would be
  // a difference.
  same(
    'supplier-purchases',
    Object.fromEntries(bought.map(({ id, spend }) => [id, spend])),
    Object.fromEntries(
      suppliers.filter(({ delivered }) => delivered > 0).map((each) => [each.id, rand(each.delivered)]),
    ),
  )
  // This is a procedure of its own that answers with branches instead of rows, so read can't fetch
  // it.
  const { data: company } = await owner
    .rpc('company_sales', { _customer_id: id, _from: from, _to: to, _days: 7 })
    .throwOnError()
  const sold = company as unknown as { branches: Row[] }
  same('company_sales', sums(sold.branches, 'total', 'count'), { total, count: month.sales })
  // splice hands over the notes and empties the list before the check can throw, so the next call
  // doesn't inherit them.
  expect(differences.splice(0)).toEqual([])
}
