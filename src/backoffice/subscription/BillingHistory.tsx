import { useQuery } from '@tanstack/react-query'
import { day, money } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { type BillingRun, readBillingRuns } from './subscription'

const STATUS_TEXTS: Record<string, string> = { manual_confirmed: 'Confirmed' }

const COLUMNS: DataColumn<BillingRun>[] = [
  { key: 'billing_date', header: 'Date', width: 140, cell: ({ billing_date }) => day(billing_date) },
  { key: 'amount', header: 'Amount', width: 140, numeric: true, cell: ({ amount }) => money(amount) },
  {
    key: 'status',
    header: 'Status',
    width: 140,
    hideOnPhone: true,
    cell: ({ status }) => (
      <State needs={status === 'failed' ? 'now' : undefined}>{STATUS_TEXTS[status] ?? status}</State>
    ),
  },
  { key: 'notes', header: 'Notes', hideOnPhone: true, cell: ({ notes }) => notes ?? '—' },
]

export function BillingHistory({ subscriptionId }: { subscriptionId: string }) {
  const { data, error, refetch } = useQuery({
    queryKey: ['subscription_billing_runs', subscriptionId],
    queryFn: () => readBillingRuns(subscriptionId),
  })
  return (
    <DataTable
      label="Payment History"
      rows={data}
      error={error}
      onRetry={refetch}
      columns={COLUMNS}
      empty={{ title: 'No billing history yet' }}
    />
  )
}
