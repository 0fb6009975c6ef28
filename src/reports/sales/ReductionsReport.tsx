import { useState } from 'react'
import { dateTime, money } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import type { DataFilter } from '@/ui/dataTable/filters'
import type { ReportPlace } from '../center/catalogue'
import { daysText } from '../report/daysText'
import { ReductionFigures } from './ReductionFigures'
import { type ListedReduction as Listed, reductionsOf } from './reductionList'
import { SaleListFrame } from './SaleListFrame'
import { SaleSlip } from './SaleSlip'
import { useListScope } from './useSales'

const COLUMNS: DataColumn<Listed>[] = [
  { key: 'created_at', header: 'Date', width: 176, cell: (row) => dateTime(row.created_at) },
  {
    key: 'order_number',
    header: 'Order #',
    width: 190,
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ order_number, sale_id }) => order_number || sale_id.slice(0, 8),
  },
  { key: 'kind', header: 'Type', width: 100, sortable: false, hideOnPhone: true },
  {
    key: 'staff',
    header: 'Staff',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ staff }) => staff || '—',
  },
  {
    key: 'reason',
    header: 'Reason',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ reason }) => reason || '—',
  },
  {
    key: 'amount',
    header: 'Amount',
    width: 120,
    numeric: true,
    sortable: false,
    cell: ({ amount }) => money(amount),
  },
  {
    key: 'total_amount',
    header: 'Order Total',
    width: 120,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ total_amount }) => money(total_amount),
  },
]

const FILTERS: DataFilter<Listed>[] = [
  {
    key: 'kind',
    label: 'Type',
    kind: 'choice',
    options: ['Discount', 'Void', 'Refund'].map((value) => ({ value, label: value })),
  },
]

export default function ReductionsReport({ customerId, branchId }: ReportPlace) {
  const [opened, open] = useState<string | null>(null)
  const list = useListScope({ customerId, branchId }, 'last-30')
  return (
    <SaleListFrame list={list}>
      {(branches) => (
        <>
          <ReductionFigures scope={list.scope} kinds={['Discount', 'Void', 'Refund']} />
          <DataTable
            label="Discounts, Voids & Refunds"
            note={`Discounts, Voids & Refunds • ${daysText(list.scope)}`}
            name="reductions"
            source={reductionsOf(
              list.scope,
              branches.map(({ id }) => id),
            )}
            columns={COLUMNS}
            filters={FILTERS}
            defaultSort={{ key: 'created_at', direction: 'desc' }}
            searchPlaceholder="Search order #, staff, reason…"
            onRowClick={({ sale_id }) => open(sale_id)}
            empty={{ title: 'Nothing was taken off in this period' }}
          />
          <SaleSlip saleId={opened} onClose={() => open(null)} />
        </>
      )}
    </SaleListFrame>
  )
}
