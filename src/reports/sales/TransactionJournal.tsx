import { useState } from 'react'
import { counted } from '@/shared/counted'
import { money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Badge } from '@/ui/Badge'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { SegmentedToggle } from '@/ui/SegmentedToggle'
import type { ReportPlace } from '../center/catalogue'
import { PaperFigures } from '../output/PaperFigures'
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
  referenceOf,
  type SaleKind,
  salesOf,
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

const TIP: DataColumn<ListedSale> = {
  ...amounts,
  key: 'tip_amount',
  header: 'Tip',
  sortable: false,
  cell: (sale) => orDash(sale.tip_amount),
}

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
  { key: 'description', header: 'Description', sortable: false, hideOnPhone: true, cell: descriptionOf },
  {
    key: 'staff',
    header: 'Cashier / Waiter',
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
  TIP,
  ...CUSTOMER_AND_NOTES,
]

/** Whoever lists tips wants to see them, and not what was paid for the goods, at the end of a narrow screen too. */
const OF_TIPS = COLUMNS.filter((column) => column !== TIP).flatMap((column) =>
  column.key === 'total_amount'
    ? [
        { ...TIP, hideOnPhone: false },
        { ...column, hideOnPhone: 'entirely' as const },
      ]
    : column,
)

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
                note: `${counted(sums ? total('receipts')! - total('credits')! : 0, 'receipt')}, ${money(total('discount'))} discounts`,
              },
              {
                label: 'Credit Notes',
                value: money(total('credited')),
                note: counted(total('credits') ?? 0, 'receipt'),
              },
              { label: 'Net Total', value: money(total('total')), note: `VAT: ${money(total('vat'))}` },
              {
                label: 'Tips',
                value: money(total('tip')),
                note: `${counted(total('tips') ?? 0, 'receipt')}, beside the total`,
              },
            ]}
          />
          <DataTable
            label="Transaction Journal"
            named
            name={TABLE}
            source={salesOf({
              ...scope,
              branchIds: branches.map(({ id }) => id),
              person: sales.person,
              kind,
            })}
            columns={kind === 'tips' ? OF_TIPS : COLUMNS}
            defaultSort={{ key: 'created_at', direction: 'desc' }}
            searchPlaceholder="Search reference, customer…"
            onRowClick={({ id }) => open(id)}
            file={(rows) => ({
              name: `transaction-journal-${sastDateString()}.csv`,
              csv: journalCsv(rows),
            })}
            empty={{ title: 'No transactions found for this period.' }}
          />
          <SaleSlip saleId={opened} onClose={() => open(null)} />
        </>
      )}
    </SaleListFrame>
  )
}
