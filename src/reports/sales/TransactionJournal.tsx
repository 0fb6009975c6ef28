import { useState } from 'react'
import { PaperFigures } from '@/frame/output/PaperFigures'
import { counted } from '@/shared/counted'
import { dateTime, money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { Badge } from '@/ui/figures/Badge'
import { State } from '@/ui/figures/State'
import type { ReportPlace } from '../center/catalogue'
import { SaleListFrame } from './SaleListFrame'
import { SaleSlip } from './SaleSlip'
import { SellerChoice } from './SellerChoice'
import { CUSTOMER_AND_NOTES, DATE } from './saleColumns'
import {
  descriptionOf,
  discountOf,
  isCredit,
  journalCsv,
  type ListedSale,
  type ListedTip,
  referenceOf,
  type SaleKind,
  salesOf,
  tipDescriptionOf,
  tipsCsv,
  tipsOf,
} from './saleList'
import { totalOf, useSales } from './useSales'

const TABLE = 'journal'

const KINDS: readonly { value: SaleKind; label: string }[] = [
  { value: 'all', label: 'All Types' },
  { value: 'invoices', label: 'Invoices' },
  { value: 'credits', label: 'Credit Notes' },
  { value: 'tips', label: 'Tips' },
]

const orDash = (value: number) => (Number(value) ? money(Number(value)) : '—')

const amounts = { width: 110, numeric: true, hideOnPhone: 'entirely' } as const

const COLUMNS: DataColumn<ListedSale>[] = [
  {
    key: 'order_number',
    header: 'Reference',
    width: 190,
    searchable: true,
    sortable: false,
    cell: (sale) => (
      <span className="flex items-center gap-2">
        {referenceOf(sale)}
        {sale.is_sandbox && <Badge variant="warning">TEST</Badge>}
      </span>
    ),
  },
  DATE,
  {
    key: 'kind',
    header: 'Type',
    width: 128,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: (sale) =>
      isCredit(sale) ? (
        <Badge variant="destructive">Credit Note</Badge>
      ) : (
        <Badge variant="info">Invoice</Badge>
      ),
  },
  {
    key: 'description',
    header: 'Description',
    width: 170,
    sortable: false,
    hideOnPhone: true,
    cell: descriptionOf,
  },
  {
    key: 'staff',
    header: 'Cashier / Waiter',
    width: 150,
    searchable: ['profiles!user_id.full_name', 'profiles!waiter_id.full_name'],
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ cashier, waiter }) =>
      [...new Set([cashier?.full_name, waiter?.full_name].filter(Boolean))].join(' / ') || '—',
  },
  {
    key: 'total_amount',
    header: 'Total',
    width: 110,
    numeric: true,
    sortable: false,
    cell: (sale) => (
      <span className={isCredit(sale) ? 'text-destructive' : undefined}>{money(sale.total_amount)}</span>
    ),
  },
  { ...amounts, key: 'subtotal', header: 'Subtotal', sortable: false, cell: (sale) => orDash(sale.subtotal) },
  {
    ...amounts,
    key: 'discount',
    header: 'Discount',
    sortable: false,
    cell: (sale) => orDash(-discountOf(sale)),
  },
  { ...amounts, key: 'tax_amount', header: 'VAT', sortable: false, cell: (sale) => orDash(sale.tax_amount) },
  {
    ...amounts,
    key: 'tip_amount',
    header: 'Tip',
    sortable: false,
    cell: (sale) => orDash(sale.tip_amount),
  },
  {
    key: 'payment_status',
    header: 'Status',
    width: 120,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ payment_status }) => <State>{payment_status}</State>,
  },
  ...CUSTOMER_AND_NOTES,
]

const TIPS: DataColumn<ListedTip>[] = [
  {
    key: 'reference',
    header: 'Reference',
    width: 190,
    searchable: 'sales.order_number',
    sortable: false,
    cell: ({ id, sale }) => referenceOf({ id, order_number: sale.order_number }),
  },
  {
    key: 'created_at',
    header: 'Date',
    width: 176,
    hideOnPhone: true,
    cell: (tip) => dateTime(tip.created_at),
  },
  {
    key: 'type',
    header: 'Type',
    width: 90,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: () => <Badge variant="success">Tip</Badge>,
  },
  { key: 'description', header: 'Description', sortable: false, hideOnPhone: true, cell: tipDescriptionOf },
  {
    key: 'waiter',
    header: 'Cashier / Waiter',
    searchable: 'profiles!waiter_id.full_name',
    sortable: false,
    hideOnPhone: true,
    cell: ({ waiter }) => waiter?.full_name ?? '—',
  },
  {
    key: 'tip_amount',
    header: 'Tip',
    width: 110,
    numeric: true,
    sortable: false,
    cell: (tip) => money(tip.tip_amount),
  },
  {
    key: 'status',
    header: 'Status',
    width: 120,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: () => <State>recorded</State>,
  },
]

const LIST = {
  label: 'Transaction Journal',
  named: true,
  rowsAre: 'records',
  name: TABLE,
  defaultSort: { key: 'created_at', direction: 'desc' },
  empty: { title: 'No transactions found for this period.' },
} as const

const fileOf = (csv: string) => ({ name: `transaction-journal-${sastDateString()}.csv`, csv })

/** Sales, and what was given back, as the documents that customers have of them. */
export default function TransactionJournal({ customerId, branchId }: ReportPlace) {
  const [kind, setKind] = useState<SaleKind>('all')
  const [opened, open] = useState<string | null>(null)
  const sales = useSales({ customerId, branchId }, 'last-7', TABLE, kind)
  const { sums, scope } = sales
  const total = (figure: Parameters<typeof totalOf>[1]) => totalOf(sums, figure)
  return (
    <SaleListFrame
      list={sales}
      controls={
        <>
          <SellerChoice sales={sales} />
          <SegmentedToggle options={KINDS} value={kind} onChange={setKind} />
        </>
      }
    >
      {(branches) => (
        <>
          <PaperFigures
            id="transaction-journal-figures"
            figures={[
              {
                label: 'Invoices',
                value: money(sums && total('total')! + total('credited')!),
                note: counted(sums ? total('receipts')! - total('credits')! : 0, 'receipt'),
              },
              {
                label: 'Credit Notes',
                value: money(total('credited')),
                note: counted(total('credits') ?? 0, 'receipt'),
              },
              { label: 'Discounts', value: money(total('discount')), note: 'Given on invoices' },
              {
                label: 'Tips',
                value: money(total('tip')),
                note: `${counted(total('tips') ?? 0, 'receipt')}, beside the total`,
              },
              { label: 'Net Total', value: money(total('total')), note: `Tax: ${money(total('vat'))}` },
            ]}
          />
          {kind === 'tips' ? (
            <DataTable
              {...LIST}
              source={tipsOf({ ...scope, branchIds: branches.map(({ id }) => id), person: sales.person })}
              columns={TIPS}
              searchPlaceholder="Search reference, waiter…"
              onRowClick={({ sale_id }) => open(sale_id)}
              file={(rows) => fileOf(tipsCsv(rows))}
            />
          ) : (
            <DataTable
              {...LIST}
              source={salesOf({
                ...scope,
                branchIds: branches.map(({ id }) => id),
                person: sales.person,
                kind,
              })}
              columns={COLUMNS}
              searchPlaceholder="Search reference, cashier, customer…"
              onRowClick={({ id }) => open(id)}
              file={(rows) => fileOf(journalCsv(rows))}
            />
          )}
          <SaleSlip saleId={opened} onClose={() => open(null)} />
        </>
      )}
    </SaleListFrame>
  )
}
