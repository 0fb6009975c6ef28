import { dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { useSave } from '@/ui/record/useSave'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import { type FailedCharge, failedCharges, resolveCharge } from './payments'

const COLUMNS: DataColumn<FailedCharge>[] = [
  { key: 'client', header: 'Client', searchable: true, cell: ({ client }) => client ?? '—' },
  {
    key: 'amount',
    header: 'Amount',
    width: 130,
    numeric: true,
    hideOnPhone: true,
    cell: ({ amount }) => money(amount),
  },
  {
    key: 'failed_at',
    header: 'Failed At',
    width: 180,
    // The reason needs the room.
    hideOnPhone: 'entirely',
    cell: ({ failed_at }) => dateTime(failed_at),
  },
  {
    key: 'reason',
    header: 'Reason',
    searchable: true,
    hideOnPhone: true,
    cell: ({ reason }) => reason ?? '—',
  },
  { key: 'retry_count', header: 'Retries', width: 90, numeric: true, hideOnPhone: 'entirely' },
  {
    key: 'resolve',
    header: '',
    width: 140,
    sortable: false,
    csv: false,
    hideOnPhone: 'entirely',
    cell: (charge) => <ResolveButton charge={charge} />,
  },
]

const useResolving = () =>
  useSave(resolveCharge, { success: 'Charge resolved', refresh: ['open_failed_charges'] })

function ResolveButton({ charge }: { charge: FailedCharge }) {
  const resolving = useResolving()
  return (
    <Button
      size="sm"
      variant="outline"
      aria-label={`Mark the charge of ${charge.client ?? 'a company'} resolved`}
      disabled={resolving.isPending}
      onClick={() => resolving.mutate(charge)}
    >
      Mark Resolved
    </Button>
  )
}

/** Charges for plans that have failed. The clock tries them again until they are resolved here. */
export default function FailedCharges() {
  const resolving = useResolving()
  const isPhone = useMediaQuery(PHONE)
  return (
    <DataTable
      label="Unresolved Failed Charges"
      name="charges"
      source={failedCharges}
      columns={COLUMNS}
      rowMenu={
        isPhone
          ? (charge) => [{ label: 'Mark Resolved', onSelect: () => resolving.mutate(charge) }]
          : undefined
      }
      defaultSort={{ key: 'failed_at', direction: 'desc' }}
      searchPlaceholder="Search client or reason…"
      empty={{ title: 'No unresolved charges 🎉' }}
    />
  )
}
