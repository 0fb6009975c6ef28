/*
 * Describes what stock takes found against what was expected. The difference is worked out here,
 * while its value comes with the row.
 */
import { amount, number } from '../report/columns'
import type { Report } from '../report/report'

interface CountedProduct {
  id: string
  branch: string
  product: string
  expected: number
  counted: number
  value: number
}

/** What counts found, the dearest losses first. */
export const STOCK_VARIANCE: Report<CountedProduct> = {
  id: 'stock-variance',
  title: 'Stock Variance',
  period: 'last-30',
  fileName: 'stock_variance',
  rowKey: (row) => row.id,
  // Losses are negative, so rising order puts them first: −300, then −20, then +50.
  sort: (a, b) => a.value - b.value,
  columns: [
    { key: 'branch', label: 'Store', accessor: (row) => row.branch },
    { key: 'product', label: 'Product', accessor: (row) => row.product },
    number('expected', 'Expected'),
    number('counted', 'Counted'),
    {
      key: 'difference',
      label: 'Difference',
      // Expected 10 and counted 8 gives −2, a loss.
      accessor: (row) => row.counted - row.expected,
      numeric: true,
      total: true,
    },
    amount('value', 'Value', 'Difference × cost price when it was counted.'),
  ],
}
