import { dateTime, money } from '@/shared/officeText'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { type Payment, payments } from './payments'

const NEEDS: Record<string, 'soon' | 'now'> = { pending: 'soon', error: 'now' }

const COLUMNS: DataColumn<Payment>[] = [
  { key: 'created_at', header: 'Date', width: 180, cell: ({ created_at }) => dateTime(created_at) },
  {
    key: 'client',
    header: 'Client',
    searchable: true,
    hideOnPhone: true,
    cell: ({ client }) => client ?? '-',
  },
  { key: 'plan', header: 'Plan', searchable: true, hideOnPhone: 'entirely', cell: ({ plan }) => plan ?? '-' },
  { key: 'transaction_reference', header: 'Reference', searchable: true, hideOnPhone: 'entirely' },
  { key: 'amount', header: 'Amount', width: 120, numeric: true, cell: ({ amount }) => money(amount) },
  {
    key: 'bank_name',
    header: 'Bank',
    width: 130,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ bank_name }) => bank_name ?? '-',
  },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status }) => <State needs={NEEDS[status]}>{status}</State>,
  },
]

const FILTERS: DataFilter<Payment>[] = [
  {
    key: 'status',
    label: 'Status',
    kind: 'choice',
    options: ['pending', 'complete', 'error', 'cancelled', 'abandoned'].map((value) => ({
      value,
      label: value,
    })),
  },
  { key: 'created_at', label: 'Date', kind: 'days' },
]

/** What clients have paid online for their agreements, and what became of the rest. */
export default function PaymentHistory() {
  return (
    <DataTable
      label="Payment History"
      name="payments"
      source={payments}
      columns={COLUMNS}
      filters={FILTERS}
      defaultSort={{ key: 'created_at', direction: 'desc' }}
      searchPlaceholder="Search client, plan or reference…"
      empty={{ title: 'No payment history' }}
    />
  )
}
