/*
 * Defines the columns for the active and the closed orders. Those that both tables need are
 * defined once and placed in each list, so a change to one of them shows in both.
 */
import { day, money } from '@/shared/officeText'
import type { DataColumn, RowOf } from '@/ui/dataTable/DataTable'
import { OrderStatus } from './OrderStatus'
import { OrderSteps } from './OrderSteps'
import type { activeOrdersOf } from './purchaseOrders'

/**
 * Taken from the query for active orders, but closed orders are shown with these columns too, so
 * their rows must have the same fields.
 */
export type Order = RowOf<ReturnType<typeof activeOrdersOf>>
type Column = DataColumn<Order>

const NUMBER: Column = { key: 'po_number', header: 'PO #', width: 128, searchable: true, sortable: false }
const TOTAL: Column = {
  key: 'total_amount',
  header: 'Total',
  numeric: true,
  width: 116,
  sortable: false,
  cell: ({ total_amount }) => money(total_amount),
}
const STATUS: Column = {
  key: 'status',
  header: 'Status',
  width: 128,
  sortable: false,
  hideOnPhone: true,
  cell: ({ status }) => <OrderStatus status={status} />,
}
/**
 * Sorts by created_at, the key the active table names in its default sort, while the cell shows
 * the order date.
 */
const DATE: Column = {
  key: 'created_at',
  header: 'Date',
  width: 114,
  hideOnPhone: true,
  cell: ({ order_date }) => day(order_date),
}

/**
 * The supplier is an object in the row, so the search is given the path to its name.
 */
const SUPPLIER: Column = {
  key: 'supplier',
  header: 'Supplier',
  searchable: 'fin_suppliers.name',
  sortable: false,
  hideOnPhone: true,
  cell: ({ supplier }) => supplier?.name ?? '—',
}

export const ACTIVE_COLUMNS: Column[] = [
  NUMBER,
  SUPPLIER,
  DATE,
  {
    key: 'expected_delivery_date',
    header: 'Expected',
    width: 114,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: (order) => day(order.expected_delivery_date),
  },
  TOTAL,
  STATUS,
  {
    key: 'actions',
    header: 'Actions',
    width: 212,
    sortable: false,
    csv: false,
    hideOnPhone: 'entirely',
    // The buttons sit in a row that is itself clickable in the active table. This is the one
    // column kept out of the CSV, as it holds no data.
    cell: (order) => (
      <span className="flex gap-1">
        <OrderSteps order={order} size="sm" variant="outline" />
      </span>
    ),
  },
]

/**
 * Has no steps column; who created the order is shown instead, with a dash if that isn't known.
 */
export const CLOSED_COLUMNS: Column[] = [
  NUMBER,
  SUPPLIER,
  DATE,
  TOTAL,
  STATUS,
  {
    key: 'creator',
    header: 'Created By',
    width: 180,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ creator }) => creator?.full_name ?? '—',
  },
]
