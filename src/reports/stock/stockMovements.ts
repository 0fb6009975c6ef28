/*
 * Describes the movements of each product in two reports that differ in the heading of the opening
 * column. Rows bring what came, what went and what is there now; net and opening are derived from
 * these. With 12 in, 5 out and 27 on hand, the net is +7 and the opening 20.
 */
import { figure } from '@/shared/officeText'
import { withWidths } from '../report/columns'
import type { Report } from '../report/report'

export interface MovedProduct {
  id: string
  product: string
  came: number
  went: number
  /** Null where the branch keeps no stock of the product. */
  on_hand: number | null
}

/**
 * Relies on `went` being a positive quantity, as the cell of "Stock Out" does when it puts the
 * minus in front.
 */
const netOf = ({ came, went }: MovedProduct) => came - went

/** What it began with is worked back from what is there now. */
const openingOf = (row: MovedProduct) => (row.on_hand ?? 0) - netOf(row)

/**
 * Adds a plus to what is above zero; 0 stays without a sign.
 */
const signed = (quantity: number) => (quantity > 0 ? '+' : '') + figure(quantity)

const columnsFrom = (opening: string): Report<MovedProduct>['columns'] =>
  withWidths({ opening_stock: 150, stock_in: 110, stock_out: 115, net_movement: 90, closing_stock: 190 }, [
    { key: 'product_name', label: 'Product', accessor: (row) => row.product },
    {
      key: 'opening_stock',
      label: opening,
      accessor: openingOf,
      // Without a stock record the value is still a number, reckoned from 0, so the cell shows a
      // dash in its place.
      render: (row) => (row.on_hand === null ? '—' : figure(openingOf(row))),
      numeric: true,
    },
    {
      key: 'stock_in',
      label: 'Stock In',
      accessor: (row) => row.came,
      render: (row) => signed(row.came),
      numeric: true,
    },
    {
      key: 'stock_out',
      label: 'Stock Out',
      accessor: (row) => row.went,
      render: (row) => figure(-row.went),
      numeric: true,
    },
    {
      key: 'net_movement',
      label: 'Net',
      accessor: netOf,
      render: (row) => signed(netOf(row)),
      numeric: true,
    },
    {
      key: 'closing_stock',
      label: 'Closing / On hand',
      accessor: (row) => row.on_hand ?? 0,
      // A stock of 0 is shown as a figure; the words are for null alone.
      render: (row) => (row.on_hand === null ? 'not tracked' : figure(row.on_hand)),
      numeric: true,
      tooltip: '“not tracked”: No stock record for this product at this store.',
    },
  ])

export const STOCK_MOVEMENTS: Report<MovedProduct> = {
  id: 'stock-movements',
  title: 'Stock Movements',
  fileName: 'stock_movements',
  searchPlaceholder: 'Search product…',
  rowKey: (row) => row.id,
  sort: (a, b) => b.went - a.went,
  empty: 'No stock movements.',
  hideTotals: true,
  columns: columnsFrom('Opening'),
}

/**
 * Takes over all else, the id and file name included, so a change to the report above holds for
 * both.
 */
export const MOVEMENTS_SINCE_COUNT: Report<MovedProduct> = {
  ...STOCK_MOVEMENTS,
  columns: columnsFrom('Opening (count)'),
}
