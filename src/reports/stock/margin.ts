/*
 * Describes a report on what products earned, with cost, gross profit and margin. Rows bring
 * revenue and cost; profit and margin are derived here. `profitOf` serves the order, the column,
 * the margin and the chart, so these can't drift apart.
 */
import { amount, number, quotient, withWidths } from '../report/columns'
import type { Report } from '../report/report'

export interface EarningProduct {
  id: string
  sku: string | null
  product: string
  units: number
  /** Without VAT. */
  revenue: number
  cost: number
}

const profitOf = ({ revenue, cost }: Pick<EarningProduct, 'revenue' | 'cost'>) => revenue - cost
/**
 * In percent of revenue and not of cost: revenue 200 and cost 150 leave 50, which is 25 %.
 */
const marginOf = (sold: Pick<EarningProduct, 'revenue' | 'cost'>) =>
  quotient(profitOf(sold), sold.revenue) * 100

const BARS = 15

export const COGS_GROSS_PROFIT: Report<EarningProduct> = {
  id: 'cogs-gp',
  title: 'COGS & Gross Profit',
  period: 'last-30',
  fileName: 'cogs_gross_profit',
  rowKey: (row) => row.id,
  // Highest profit first, by amount and not by margin. Products sold at a loss come last.
  sort: (a, b) => profitOf(b) - profitOf(a),
  columns: withWidths({ sku: 100, units: 90, revenue: 130, cost: 120, gross_profit: 165, margin: 135 }, [
    { key: 'sku', label: 'SKU', accessor: (row) => row.sku ?? '—' },
    { key: 'product', label: 'Product', accessor: (row) => row.product },
    number('units', 'Units'),
    amount('revenue', 'Revenue', 'Without VAT, after discounts and refunds.'),
    amount(
      'cost',
      'COGS',
      'Cost of Goods Sold: what the goods had cost when they were sold. The goods of a combo stand under their own names, its price under the combo’s. The books hold the cost of goods that stock is kept of, so dishes without a recipe stand only here.',
    ),
    {
      key: 'gross_profit',
      label: 'Gross Profit',
      accessor: profitOf,
      currency: true,
      tooltip: 'Revenue − COGS for this product over the selected period.',
    },
    {
      key: 'margin',
      label: 'Margin %',
      accessor: marginOf,
      numeric: true,
      percent: true,
      tooltip: '(Gross Profit ÷ Revenue) × 100. Higher is better.',
    },
  ]),
  // `gross_profit` isn't part of a row, so it is added for the series to find it by key. All rows
  // are passed on, with `topN` naming how many to draw. The height allows 28 a bar: 5 rows get the
  // least of 220, 10 get 280, and from 15 on it is 420.
  chart: (rows) => ({
    title: `Top ${BARS} products — Cost vs Gross Profit`,
    type: 'hbar',
    stacked: true,
    currency: true,
    xKey: 'product',
    topN: BARS,
    height: Math.max(220, 28 * Math.min(rows.length, BARS)),
    data: rows.map((row) => ({ ...row, gross_profit: profitOf(row) })),
    series: [
      { key: 'cost', label: 'COGS' },
      { key: 'gross_profit', label: 'Gross Profit' },
    ],
  }),
}
