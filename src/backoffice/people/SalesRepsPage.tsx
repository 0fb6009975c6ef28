import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { deleteRow, readRow } from '@/core/writes'
import { isManagerRole } from '@/frame/permissions/useMayManage'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { notify } from '@/ui/layers/toast'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useSave } from '@/ui/record/useSave'
import { SalesRepForm } from './SalesRepForm'
import { commissionText, readSalesReps, restoreSalesRep, type SalesRep } from './salesReps'

const COLUMNS: DataColumn<SalesRep>[] = [
  { key: 'name', header: 'Name', searchable: true },
  { key: 'code', header: 'Code', width: 160, searchable: true, hideOnPhone: true },
  { key: 'commission_rate', header: 'Commission', width: 140, numeric: true, cell: commissionText },
  {
    key: 'is_active',
    header: 'Status',
    width: 120,
    hideOnPhone: true,
    cell: ({ is_active }) => <State>{is_active ? 'Active' : 'Inactive'}</State>,
  },
]

export default function SalesRepsPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <SalesRepsOf tenantId={tenantId} /> : null
}

function SalesRepsOf({ tenantId }: { tenantId: string }) {
  const mayManage = isManagerRole(useAuth().userRole)
  const { open, openNew } = useOpenRecord()
  const removal = useSalesRepRemoval()
  const { data, error, refetch } = useQuery({
    queryKey: ['sales_reps', tenantId],
    queryFn: () => readSalesReps(tenantId),
  })
  return (
    <>
      <DataTable
        title="Sales Representatives"
        rows={data}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        onRowClick={mayManage ? ({ id }) => open(id) : undefined}
        rowMenu={
          mayManage
            ? (rep) => [
                { label: 'Edit', onSelect: () => open(rep.id) },
                { label: 'Remove', destructive: true, onSelect: () => removal.mutate(rep) },
              ]
            : undefined
        }
        empty={{ title: 'No sales reps configured yet.' }}
        actions={
          mayManage && (
            <Button onClick={openNew}>
              <Plus /> Add Rep
            </Button>
          )
        }
      />
      {mayManage && (
        <RecordDialog
          name="sales rep"
          queryKey={['sales_reps', tenantId]}
          read={(id) => readRow('sales_reps', id)}
        >
          {(rep) => <SalesRepForm tenantId={tenantId} rep={rep} />}
        </RecordDialog>
      )}
    </>
  )
}

/** Longer than other messages: somebody has to see what he hit. */
const UNDO_MS = 10_000

/** Removes at once, without a question: a slip of the finger is taken back from the message. */
function useSalesRepRemoval() {
  const refresh = ['sales_reps']
  const restoring = useSave(restoreSalesRep, { success: 'Rep is back', refresh })
  return useSave((rep: SalesRep) => deleteRow('sales_reps', rep.id), {
    refresh,
    onSaved: (_, rep) =>
      notify.success('Rep removed', {
        duration: UNDO_MS,
        action: { label: 'Undo', onClick: () => restoring.mutate(rep) },
      }),
  })
}
