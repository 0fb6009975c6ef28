/*
 * Describes the report on stock that hasn't moved for a number of days. The report itself carries
 * the usual threshold in its title; a screen with another threshold builds the title anew through
 * `titleFor`. Products that never moved have null in both movement fields, and the columns turn
 * that into words.
 */
import { day } from '@/shared/officeText'
import { amount, number, withWidths } from '../report/columns'
import type { Report } from '../report/report'

export interface IdleStock {
  id: string
  branch: string
  sku: string | null
  product: string
  quantity: number
  /**
   * An average for one unit, so its column is left out of the totals: a sum of unit costs would
   * say nothing. `value` is the figure to add up.
   */
  unit_cost: number
  value: number
  /** Null where the product has never moved. */
  idle_days: number | null
  last_moved: string | null
}

/** The same stands in the report's function, for those who name no other. */
export const USUAL_IDLE_DAYS = 60

/** Sorts what has never moved behind all that has. */
const NEVER = 9999

export const titleFor = (days: number) => `Slow / dead stock — no movement in ≥ ${days} days`

export const SLOW_DEAD_STOCK: Report<IdleStock> = {
  id: 'slow-dead-stock',
  title: titleFor(USUAL_IDLE_DAYS),
  fileName: 'slow_dead_stock',
  rowKey: (row) => row.id,
  empty: 'Everything in stock has moved lately.',
  columns: withWidths(
    { sku: 95, quantity: 105, unit_cost: 130, value: 145, idle_days: 135, last_movement: 145 },
    [
      { key: 'branch', label: 'Branch', accessor: (row) => row.branch },
      { key: 'sku', label: 'SKU', accessor: (row) => row.sku ?? '—' },
      { key: 'name', label: 'Product', accessor: (row) => row.product },
      number('quantity', 'On Hand'),
      { ...amount<IdleStock>('unit_cost', 'Unit Cost', 'What one has cost on average.'), total: false },
      amount('value', 'Stock Value', 'On-hand quantity × unit cost.'),
      {
        key: 'idle_days',
        label: 'Days Idle',
        accessor: (row) => row.idle_days ?? NEVER,
        // Tests for null and not for falsy, so that a product with 0 idle days reads "0d" and not
        // "Never moved".
        render: ({ idle_days }) => (idle_days === null ? 'Never moved' : `${idle_days}d`),
        tooltip: 'Days since the most recent sale, GRV or stock adjustment.',
      },
      {
        key: 'last_movement',
        label: 'Last Movement',
        // The value is the day as it came, or a word where there is none; the cell alone shows the
        // day formatted.
        accessor: (row) => row.last_moved ?? 'Never',
        render: (row) => (row.last_moved ? day(row.last_moved) : 'Never'),
      },
    ],
  ),
}
