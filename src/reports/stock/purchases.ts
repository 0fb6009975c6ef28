/*
 * Describes two reports on goods received: one sets each received line against its order, the
 * other sums up purchases by supplier. The first derives its two differences from figures on the
 * row, always received less ordered. The second shows sums that come ready-made. Names and numbers
 * that may be missing are shown as a dash.
 */
import { day } from '@/shared/officeText'
import { amount, number, withWidths } from '../report/columns'
import type { Report } from '../report/report'

export interface ReceivedLine {
  id: string
  grv: string | null
  supplier: string | null
  product: string | null
  ordered: number
  received: number
  ordered_value: number
  received_value: number
}

export const GRV_VARIANCE: Report<ReceivedLine> = {
  id: 'grv-variance',
  title: 'GRV vs PO variance',
  period: 'last-30',
  fileName: 'grv_variance',
  rowKey: (row) => row.id,
  columns: withWidths(
    {
      grv: 100,
      ordered: 95,
      received: 100,
      qty_variance: 125,
      ordered_value: 130,
      received_value: 175,
      cost_variance: 135,
    },
    [
      { key: 'grv', label: 'GRV', accessor: (row) => row.grv ?? '—' },
      { key: 'supplier', label: 'Supplier', accessor: (row) => row.supplier ?? '—' },
      { key: 'product', label: 'Product', accessor: (row) => row.product ?? '—' },
      number('ordered', 'Qty PO'),
      number('received', 'Qty Rec'),
      {
        key: 'qty_variance',
        label: 'Qty Var',
        // Received 8 of 10 ordered gives −2; more than was ordered gives a positive figure.
        accessor: (row) => row.received - row.ordered,
        numeric: true,
        total: true,
        tooltip: 'Qty Received − Qty Ordered. Negative means short-delivered.',
      },
      amount('ordered_value', 'PO Value', 'Qty Ordered × PO unit cost. Nothing where no order was made.'),
      amount(
        'received_value',
        'Received Value',
        'Qty Received × GRV unit cost, less discounts (what was actually invoiced).',
      ),
      {
        key: 'cost_variance',
        label: 'Value Var',
        // Reads best next to the quantity, as it mixes amount and price. Ordered 10 for 100 and
        // received 8 for 96 gives −2 in quantity but just −4 in value, because one now costs 12
        // and not 10. Where nothing was ordered, the order's value is 0 and the whole received
        // value appears as the difference.
        accessor: (row) => row.received_value - row.ordered_value,
        currency: true,
        tooltip: 'Received Value − PO Value. Highlights price or quantity discrepancies.',
      },
    ],
  ),
}

export interface SupplierPurchases {
  /**
   * Null for purchases that have no supplier to name. They are shown under a dash.
   */
  id: string | null
  supplier: string | null
  deliveries: number
  lines: number
  quantity: number
  spend: number
  first: string
  last: string
}

export const SUPPLIER_PURCHASES: Report<SupplierPurchases> = {
  id: 'supplier-purchases',
  title: 'Supplier purchase history',
  period: 'last-90',
  // The last delivery of two months is no sum of theirs.
  isWhole: true,
  fileName: 'supplier_purchases',
  // Purchases without a supplier get the empty key, which is distinct as long as they come in a
  // single row.
  rowKey: (row) => row.id ?? '',
  columns: withWidths({ deliveries: 95, lines: 95, quantity: 115, spend: 160, first: 120, last: 120 }, [
    { key: 'supplier', label: 'Supplier', accessor: (row) => row.supplier ?? '—' },
    number('deliveries', 'GRVs'),
    number('lines', 'Lines'),
    number('quantity', 'Total Qty'),
    amount(
      'spend',
      'Total Spend',
      'Total invoiced value across all GRVs from this supplier: without VAT, after discounts, with freight.',
    ),
    { key: 'first', label: 'First GRV', accessor: (row) => row.first, render: (row) => day(row.first) },
    { key: 'last', label: 'Last GRV', accessor: (row) => row.last, render: (row) => day(row.last) },
  ]),
}
