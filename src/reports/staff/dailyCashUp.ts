/*
 * Describes a report that sets expected against counted money, cash and cards apart, with one row
 * for a date. A row may cover several branches, some of which have closed the day while others
 * have not. Most figures are shown as they arrive; this code adds up the total variance and
 * decides how a missing card count is shown. Both card columns go through `marked` for that, so
 * they are highlighted on the same rows.
 */
import { createElement } from 'react'
import { day, money } from '@/shared/officeText'
import { amount, number } from '../report/columns'
import type { Report } from '../report/report'

/** Cut short, "Expected Cash" and "Expected Card" would read alike. */
const WHOLE_LABEL = { width: 175 }

/** What the day ends of one date came to, or what was sold so far where nobody has closed it. */
export interface CashUpDay {
  day: string
  /** Branches that have closed the day, and those that haven't. */
  closures: number
  under_way: number
  sales: number
  cash_expected: number
  cash_counted: number
  cash_variance: number
  card_expected: number
  card_counted: number
  card_variance: number
  /** Day ends that took cards and have no total of the card machine. */
  cards_missing: number
  other: number
  refunds: number
}

/**
 * Sets the text in bold and in the warning colour if at least one card count is missing, and hands
 * it back as it is otherwise. The element is made with `createElement` because a `.ts` file can't
 * hold JSX.
 */
const marked = (row: CashUpDay, text: string) =>
  row.cards_missing > 0 ? createElement('b', { className: 'text-destructive' }, text) : text

export const DAILY_CASHUP: Report<CashUpDay> = {
  id: 'daily-cashup',
  title: 'Daily cash-up summary',
  period: 'last-30',
  fileName: 'daily_cashup',
  // The date serves as the key, so there may be no more than one row for a date, however many
  // branches it covers.
  rowKey: (row) => row.day,
  sort: (a, b) => b.day.localeCompare(a.day),
  columns: [
    { key: 'date', label: 'Date', accessor: (row) => row.day, render: (row) => day(row.day) },
    {
      key: 'sessions',
      label: 'Sessions',
      // The value counts closed branches alone. Those still under way appear in the text of the
      // cell and not in the number.
      accessor: (row) => row.closures,
      // With 2 closed and 1 under way the cell reads "2 of 3"; with none under way it is the plain
      // 2.
      render: (row) => (row.under_way ? `${row.closures} of ${row.closures + row.under_way}` : row.closures),
      numeric: true,
      total: true,
      tooltip: 'Number of day-end closures recorded for the date. "0 of 1": nobody has closed that day.',
    },
    amount('sales', 'Sales', 'Total revenue rung through the POS that trading day (all tenders).'),
    {
      ...amount<CashUpDay>(
        'cash_expected',
        'Expected Cash',
        'Opening float + cash sales − cash pay-outs from the drawer. Before the count it is the cash sales.',
      ),
      ...WHOLE_LABEL,
    },
    {
      ...amount<CashUpDay>('cash_counted', 'Counted Cash', 'Physical cash actually counted at day-end.'),
      ...WHOLE_LABEL,
    },
    amount(
      'cash_variance',
      'Cash Var.',
      'Counted Cash − Expected Cash. Negative means short; positive means over. Nothing is missing before the count.',
    ),
    {
      ...amount<CashUpDay>(
        'card_expected',
        'Expected Card',
        'Sum of all card-tender sales (incl. card legs of split payments) and their tips.',
      ),
      ...WHOLE_LABEL,
    },
    {
      ...amount<CashUpDay>(
        'card_counted',
        'Counted Card',
        'Card total reconciled from the card-machine batch report. Red: a branch has not counted it.',
      ),
      ...WHOLE_LABEL,
      // Some of several branches may have counted.
      render: (row) =>
        marked(row, row.cards_missing && !row.card_counted ? 'Not counted' : money(row.card_counted)),
    },
    {
      ...amount<CashUpDay>(
        'card_variance',
        'Card Var.',
        'Counted Card − Expected Card. Negative means short; positive means over.',
      ),
      // This `render` has to stand after the spread, or the one that `amount` may bring would win.
      // With one count missing, a variance of −50 from the other branches is still shown as money,
      // but marked; a variance of 0 reads "Not counted".
      render: (row) =>
        marked(row, row.cards_missing && !row.card_variance ? 'Not counted' : money(row.card_variance)),
    },
    number(
      'cards_missing',
      'Not Counted',
      'Day ends that took cards and have no total of the card machine. Nothing of theirs is missing before it is counted.',
    ),
    amount('other', 'Other', 'Sales paid by tenders other than cash/card (EFT, voucher, account, etc.).'),
    amount('refunds', 'Refunds', 'What customers got back on the day for goods that they returned.'),
    {
      key: 'total_variance',
      label: 'Total Variance',
      ...WHOLE_LABEL,
      // The signs are kept, so short and over cancel out: −20 in cash and +20 on cards come to 0.
      // Whoever looks for errors in the count needs the two single columns as well.
      accessor: (row) => row.cash_variance + row.card_variance,
      currency: true,
      tooltip: 'Cash Variance + Card Variance for the day.',
    },
  ],
}
