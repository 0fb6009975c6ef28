import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { callServerFunction } from '@/core/serverFunctions'
import { PaperFigures } from '@/frame/output/PaperFigures'
import { ReportChart } from '@/frame/output/ReportChart'
import { ReportView } from '@/frame/output/ReportView'
import { counted } from '@/shared/counted'
import { day, money, percent } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import type { DataFilter } from '@/ui/dataTable/filters'
import { Badge } from '@/ui/figures/Badge'
import { confirm } from '@/ui/layers/confirm'
import { useSave } from '@/ui/record/useSave'
import type { ReportPlace } from '../center/catalogue'
import { quotient } from '../report/columns'
import { daysText } from '../report/daysText'
import { SaleListFrame } from './SaleListFrame'
import { SaleSlip } from './SaleSlip'
import { SellerChoice } from './SellerChoice'
import { CUSTOMER_AND_NOTES, DATE } from './saleColumns'
import {
  discountOf,
  type ListedSale,
  offlineMark,
  referenceOf,
  salesOf,
  sellerOf,
  tendersOf,
} from './saleList'
import type { SaleSums } from './salesSummary'
import { type SaleFigure, totalOf, useSales } from './useSales'

const TABLE = 'sales'

/** A column of rand. */
const rand = (
  key: string,
  header: string,
  read: (sale: ListedSale) => number,
  hint?: string,
): DataColumn<ListedSale> => ({
  key,
  header,
  hint,
  width: 110,
  numeric: true,
  hideOnPhone: 'entirely',
  value: (sale) => Number(read(sale)),
  cell: (sale) => money(Number(read(sale))),
})

const COLUMNS: DataColumn<ListedSale>[] = [
  {
    key: 'order_number',
    header: 'Order #',
    width: 210,
    searchable: true,
    sortable: false,
    cell: (sale) => {
      const offline = offlineMark(sale)
      return (
        <span className="flex items-center gap-2">
          {referenceOf(sale)}
          {sale.is_sandbox && <Badge variant="warning">TEST</Badge>}
          {offline && (
            <Badge variant="warning" title={offline}>
              Offline
            </Badge>
          )}
        </span>
      )
    },
  },
  DATE,
  {
    key: 'branch',
    header: 'Branch',
    searchable: 'branches.name',
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ branch }) => branch?.name ?? '—',
  },
  {
    key: 'cashier',
    header: 'Cashier',
    width: 150,
    searchable: ['profiles!user_id.full_name', 'profiles!waiter_id.full_name'],
    sortable: false,
    hideOnPhone: 'entirely',
    cell: sellerOf,
  },
  {
    key: 'order_type',
    header: 'Type',
    width: 100,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ order_type }) => order_type || '—',
  },
  {
    key: 'payment_method',
    header: 'Method',
    width: 100,
    sortable: false,
    hideOnPhone: true,
    cell: ({ payment_method }) => payment_method || '—',
  },
  {
    key: 'items',
    header: 'Items',
    width: 70,
    numeric: true,
    hideOnPhone: 'entirely',
    value: ({ items }) => items.length,
  },
  rand('subtotal', 'Subtotal', (sale) => sale.subtotal),
  rand('discount', 'Discount', discountOf),
  rand('vat', 'VAT', (sale) => sale.tax_amount),
  rand('tip', 'Tip', (sale) => sale.tip_amount),
  rand(
    'cash',
    'Cash',
    (sale) => tendersOf(sale).cash,
    'Cash portion of this sale. Split payments are broken into their actual legs (e.g. R80 cash + R40 card).',
  ),
  rand(
    'card',
    'Card',
    (sale) => tendersOf(sale).card,
    'Card portion of this sale. Split payments are broken into their actual legs.',
  ),
  rand(
    'other',
    'Other',
    (sale) => tendersOf(sale).other,
    'EFT, voucher, account or other tender portion of this sale.',
  ),
  ...CUSTOMER_AND_NOTES,
  {
    key: 'total_amount',
    header: 'Total',
    width: 110,
    numeric: true,
    sortable: false,
    cell: ({ total_amount }) => money(total_amount),
  },
]

const OF_BRANCH = COLUMNS.filter(({ key }) => key !== 'branch')

const optionsOf = (values: readonly string[]) => values.map((value) => ({ value, label: value || 'None' }))

export default function SalesTransactions({ customerId, branchId }: ReportPlace) {
  const { isGlobalAdmin } = usePortalContext()
  const [opened, open] = useState<string | null>(null)
  const sales = useSales({ customerId, branchId }, 'last-30', TABLE)
  const { sums, scope } = sales
  const remove = useSave(
    (sale: ListedSale) => callServerFunction('delete-sale-cascade', { sale_id: sale.id }),
    {
      success: ({ stock_restored, invoice_reset }) =>
        `Sale removed • ${counted(stock_restored.length, 'stock line')} restored${invoice_reset.reset ? ` • invoice #${invoice_reset.from} freed` : ''}`,
      failure: 'Delete failed',
      refresh: ['sales', 'reports'],
    },
  )
  const askToRemove = async (sale: ListedSale) => {
    const isAgreed = await confirm({
      title: 'Delete this sale?',
      consequence: `This permanently removes the sale ${referenceOf(sale)} of ${money(sale.total_amount)} and every related record — line items, payments, tips, voids, loyalty & voucher activity, discounts, and delivery links. Stock for each sold product is added back to the branch, and what it charged and posted is taken back. The invoice number is used again only after a test sale. This cannot be undone.`,
      action: 'Delete sale',
      destructive: true,
    })
    if (isAgreed) remove.mutate(sale)
  }
  return (
    <SaleListFrame list={sales} controls={<SellerChoice sales={sales} />}>
      {(branches) => {
        const filters: DataFilter<ListedSale>[] = [
          ...(branches.length > 1
            ? [
                {
                  key: 'branch_id' as const,
                  label: 'Branch',
                  kind: 'choice' as const,
                  options: branches.map(({ id, name }) => ({ value: id, label: name })),
                },
              ]
            : []),
          { key: 'order_type', label: 'Type', kind: 'choice', options: optionsOf(sales.types) },
          { key: 'payment_method', label: 'Method', kind: 'choice', options: optionsOf(sales.methods) },
        ]
        return (
          <>
            <Totals sums={sums} />
            <ReportView
              storageKey="sales-data"
              defaultMode="both"
              chartTitle="Daily revenue trend"
              chart={<DailyRevenue sums={sums ?? []} />}
              table={
                <DataTable
                  label="Sales transactions"
                  note={`Sales transactions • ${daysText(scope)} • click a row to view slip`}
                  name={TABLE}
                  source={salesOf({
                    ...scope,
                    branchIds: branches.map(({ id }) => id),
                    person: sales.person,
                  })}
                  columns={branches.length > 1 ? COLUMNS : OF_BRANCH}
                  filters={filters}
                  defaultSort={{ key: 'created_at', direction: 'desc' }}
                  searchPlaceholder="Search order #, cashier, branch…"
                  onRowClick={({ id }) => open(id)}
                  rowMenu={
                    isGlobalAdmin
                      ? (sale) => [
                          {
                            label: 'Delete sale',
                            hint: 'Delete sale (cascading)',
                            destructive: true,
                            onSelect: () => askToRemove(sale),
                          },
                        ]
                      : undefined
                  }
                  empty={{ title: 'No sales in this period' }}
                />
              }
            />
            <SaleSlip saleId={opened} onClose={() => open(null)} />
          </>
        )
      }}
    </SaleListFrame>
  )
}

function Totals({ sums }: { sums: readonly SaleSums[] | undefined }) {
  const sum = (figure: SaleFigure) => totalOf(sums, figure) ?? 0
  const total = sum('total')
  const tenders = [
    ['Cash', sum('cash')],
    ['Card', sum('card')],
    ['Other', total - sum('cash') - sum('card')],
  ] as const
  return (
    <PaperFigures
      id="sales-transactions-figures"
      figures={[
        {
          label: 'Total',
          value: money(sums && total),
          note: `${counted(sum('receipts'), 'receipt')}, ${money(sum('vat'))} VAT`,
        },
        ...tenders.map(([label, amount]) => ({
          label,
          value: money(sums && amount),
          note: `${percent(quotient(amount, total) * 100)} of the total`,
        })),
      ]}
    />
  )
}

function DailyRevenue({ sums }: { sums: readonly SaleSums[] }) {
  const days = new Map<string, number>()
  for (const { day, total } of sums) days.set(day, (days.get(day) ?? 0) + total)
  const data = [...days].sort().map(([at, total]) => ({ day: day(at).replace(/ \d+$/, ''), total }))
  return (
    <ReportChart
      type="area"
      currency
      height={260}
      xKey="day"
      data={data}
      series={[{ key: 'total', label: 'Revenue' }]}
    />
  )
}
