import { useMemo } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { dateTime, day } from '@/shared/officeText'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { PickingSlipDialog } from './PickingSlipDialog'
import { pickingSlipsOf, readPickingSlip, SLIP_STATUSES, slipStatusLabel } from './pickingSlips'

const COLUMNS: DataColumn<RowOf<ReturnType<typeof pickingSlipsOf>>>[] = [
  { key: 'slip_number', header: 'Slip #', width: 120, searchable: true, sortable: false },
  {
    key: 'order_number',
    header: 'Sales Order',
    width: 130,
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ order_number }) => order_number ?? '—',
  },
  {
    key: 'client_name',
    header: 'Client',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ client_name }) => client_name ?? '—',
  },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    sortable: false,
    cell: ({ status }) => <State>{slipStatusLabel(status)}</State>,
  },
  {
    key: 'created_at',
    header: 'Created',
    width: 120,
    hideOnPhone: 'entirely',
    cell: ({ created_at }) => day(created_at),
  },
  {
    key: 'picked_at',
    header: 'Picked',
    width: 150,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ picked_at }) => dateTime(picked_at),
  },
]

const STATUSES = Object.entries(SLIP_STATUSES).map(([value, label]) => ({ value, label }))

export default function PickingSlipsPage() {
  const { tenantId = '', branchId } = usePortalContext().context
  const { open } = useOpenRecord()
  return (
    <>
      <DataTable
        title="Picking Slips"
        source={useMemo(() => pickingSlipsOf({ tenantId, branchId }), [tenantId, branchId])}
        columns={COLUMNS}
        filters={[{ key: 'status', label: 'Status', kind: 'choice', options: STATUSES }]}
        searchPlaceholder="Search slip / order / client…"
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={({ id }) => open(id)}
        empty={{
          title: 'No picking slips yet.',
          description: 'Open a confirmed sales order and click Pick.',
        }}
      />
      <RecordDialog
        name="picking slip"
        queryKey={['picking_slips', tenantId]}
        read={readPickingSlip}
        className="sm:max-w-3xl"
      >
        {(slip) => slip && <PickingSlipDialog key={slip.status} slip={slip} />}
      </RecordDialog>
    </>
  )
}
