/*
 * Turns a day's state into headed tables that can be shown or printed. `dayReport` is for a day
 * with its totals already worked out by `dayTotals`, so that a recount or a typed card total shows
 * in it; `reprintedReport` needs no totals and prefers what the closure has stored. Both build
 * their label and value tables through `facts`, which drops lines given as false, so optional
 * lines are written as conditions in place.
 */
import type { ReportTableSpec } from '@/frame/output/exportRegistry'
import { count, dateTime, figure, money } from '@/shared/officeText'
import { CASH_TAKEN_OUT, cashTakenOut } from '../cashTakenOut'
import type { DayEndState } from '../closeDay'
import { type DayTotals, difference } from './dayEndFigures'

/** A part of a day's report, for the screen and for its paper. */
export interface ReportSection {
  heading: string
  table: ReportTableSpec
}

type Line = [label: string, value: string]

/**
 * A condition must come to exactly `false` to leave its line out; 0, null or undefined would pass
 * the filter and fail when the pair is taken apart. That is why some conditions are wrapped in
 * `Boolean`.
 */
const facts = (heading: string, lines: (Line | false)[]): ReportSection => ({
  heading,
  table: {
    columns: [
      { key: 'label', label: 'Description', width: 90 },
      { key: 'value', label: 'Value', align: 'right', width: 50 },
    ],
    rows: lines.filter((line) => line !== false).map(([label, value]) => ({ label, value })),
  },
})

/**
 * Gives "1 sale", but "0 sales" and "12 sales".
 */
const sales = (number: number) => `${count(number)} ${number === 1 ? 'sale' : 'sales'}`

/** The day as one report: what was sold, how it was paid, whether drawers and card machines agree. */
export function dayReport(state: DayEndState, totals: DayTotals): ReportSection[] {
  const { sales: day, cash } = state.figures
  // The same four tenders whose numbers `salesOf` in dayOnDevice.ts adds up as `other_count`, so
  // amount and count on the "Other" line belong together.
  const rest = day.eft + day.voucher + day.account + day.other
  // A backend of the release before this doesn't tell. Receipts that only give money back are transactions, and no sales.
  const orders = day.orders ?? day.sales_count
  // Cash taken is worked back from what is expected: with 2350 expected, a float of 500 and
  // pay-outs of 150, it is 2350 - 500 + 150 = 2000. The average divides by sales rather than
  // transactions: a net 200 from two sales and one refund gives 100, and the label then says "(2
  // sales)". What the tills counted gets its own line only if there are drawers and the total used
  // differs from theirs, as after a recount.
  return [
    facts('Sales Summary', [
      ['Total Transactions', count(day.sales_count)],
      ['Gross Revenue', money(day.total + day.discount)],
      ['Discounts', money(-day.discount)],
      ['Net Revenue', money(day.total)],
      ['VAT Collected', money(day.vat)],
      [
        orders === day.sales_count ? 'Average Ticket' : `Average Ticket (${sales(orders)})`,
        money(orders ? day.total / orders : 0),
      ],
    ]),
    facts('Payment Breakdown', [
      [`Cash (${count(day.cash_count)} txns)`, money(day.cash)],
      [`Card (${count(day.card_count)} txns)`, money(day.card)],
      [`App Wallet (${count(day.wallet_count)} txns)`, money(day.wallet)],
      [`Other (${count(day.other_count)} txns)`, money(rest)],
      ['Total', money(day.total)],
    ]),
    facts('Cash Reconciliation', [
      ['Opening Float', money(totals.float)],
      ['Cash taken', money(totals.expected - totals.float + cash.payouts)],
      cash.other_days !== 0 && ['Of it for sales of another day', money(cash.other_days)],
      // A backend of the release before this doesn't tell.
      Boolean(cash.voided_since) && ['Of it for sales voided after the count', money(cash.voided_since)],
      cash.payouts > 0 && ['Drawer Pay-outs', money(-cash.payouts)],
      ['Expected Cash in Drawer', money(totals.expected)],
      totals.counted !== cash.counted && cash.drawers > 0 && ['Counted by the tills', money(cash.counted)],
      ['Actual Counted Cash', money(totals.counted)],
      ['Cash Variance', difference(totals.variance)],
      ['Expected Card Sales', money(totals.cardExpected)],
      ['Card Machine Total', totals.cardCounted === null ? 'Not counted' : money(totals.cardCounted)],
      ['Card Variance', difference(totals.cardVariance)],
      ['Total Variance', difference(totals.variance + totals.cardVariance)],
    ]),
    ...loyalty(day),
    ...itemsSold(state.items ?? []),
  ]
}

function loyalty(day: DayEndState['figures']['sales']): ReportSection[] {
  const { loyalty_earned: earned, loyalty_redeemed: redeemed, loyalty_sales: used, loyalty_discount } = day
  // An empty list rather than an empty section, so that `dayReport` can spread the result and the
  // heading disappears too.
  if (earned <= 0 && redeemed <= 0 && used <= 0) return []
  return [
    facts('Loyalty & Vouchers', [
      earned > 0 && ['Points Earned', `+${figure(earned)}`],
      redeemed > 0 && ['Points Redeemed', `-${figure(redeemed)}`],
      loyalty_discount > 0 && ['Loyalty Discount', money(-loyalty_discount)],
      used > 0 && [`Vouchers Used (${count(used)})`, money(-loyalty_discount)],
    ]),
  ]
}

/**
 * Takings are added up by the table itself through `total` and `showTotals`. Combos are marked in
 * the name, since a product may be called the same.
 */
function itemsSold(items: NonNullable<DayEndState['items']>): ReportSection[] {
  if (items.length === 0) return []
  return [
    {
      heading: 'Items Sold (Per Item / Combo)',
      table: {
        columns: [
          { key: 'name', label: 'Item' },
          { key: 'quantity', label: 'Qty', numeric: true, align: 'right', total: true },
          { key: 'revenue', label: 'Revenue', currency: true, align: 'right', total: true },
        ],
        rows: items.map(({ name, isCombo, quantity, revenue }) => ({
          name: isCombo ? `${name} (combo)` : name,
          quantity,
          revenue,
        })),
        showTotals: true,
      },
    },
  ]
}

/** A day end as it was stored, or, of a day without one, what was sold on it. */
export function reprintedReport({ closed, figures }: DayEndState): ReportSection[] {
  // For a closed day the stored amounts are printed and not those worked out now, which may have
  // changed since. Without a closure there is no cash section, as nothing was counted. Cash
  // amounts stored as null print as 0, and a missing name as "Unknown", which is what a closure
  // read from the device gives.
  const { sales: day } = figures
  return [
    facts('Sales', [
      ['Transactions', count(closed ? closed.transaction_count : day.sales_count)],
      ['Total Revenue', money(closed ? closed.total_revenue : day.total)],
      ['Cash Sales', money(closed ? closed.cash_sales : day.cash)],
      ['Card Sales', money(closed ? closed.card_sales : day.card)],
    ]),
    ...(closed
      ? [
          facts('Cash', [
            ['Opening Float', money(closed.opening_float)],
            cashTakenOut(closed) !== 0 && [CASH_TAKEN_OUT, money(cashTakenOut(closed))],
            ['Cash Expected', money(closed.cash_expected ?? 0)],
            // Only where whoever closed the day has counted anew.
            closed.tills_counted != null && ['Counted by the tills', money(closed.tills_counted)],
            ['Cash Counted', money(closed.cash_counted ?? 0)],
            ['Variance', difference(closed.variance ?? 0)],
            Boolean(closed.other_days_cash) && [
              'Cash of another day’s sales',
              money(closed.other_days_cash ?? 0),
            ],
            ['Closed', dateTime(closed.closed_at)],
            ['Closed by', closed.closed_by_name ?? 'Unknown'],
          ]),
        ]
      : []),
  ]
}
