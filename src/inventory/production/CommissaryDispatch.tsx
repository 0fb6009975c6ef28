import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { branchOptions, workingBranchesOf } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayDecide } from '@/frame/permissions/useMayDecide'
import { dateTime, day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Textarea } from '@/ui/fields/Textarea'
import { State } from '@/ui/figures/State'
import { RecordFacts } from '@/ui/page/RecordFacts'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import {
  createDispatch,
  type Dispatch,
  dispatchesOf,
  dispatchSchema,
  NEXT_STEP,
  takeNextStep,
} from './commissary'

const COLUMNS: DataColumn<Dispatch>[] = [
  { key: 'transfer_number', header: 'Dispatch #', width: 150, searchable: true, sortable: false },
  {
    key: 'from',
    header: 'From (Kitchen)',
    searchable: 'branches!commissary_transfer_headers_commissary_branch_id_fkey.name',
    sortable: false,
    hideOnPhone: true,
    cell: ({ kitchen }) => kitchen?.name ?? '—',
  },
  {
    key: 'to',
    header: 'To (Store)',
    searchable: 'branches!commissary_transfer_headers_destination_branch_id_fkey.name',
    sortable: false,
    hideOnPhone: true,
    cell: ({ store }) => store?.name ?? '—',
  },
  { key: 'notes', header: 'Notes', searchable: true, sortable: false, hideOnPhone: true },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status }) => <State>{status}</State>,
  },
  {
    key: 'created_at',
    header: 'Date',
    width: 120,
    hideOnPhone: true,
    cell: ({ created_at }) => day(created_at),
  },
]

export default function CommissaryDispatchPage() {
  const { tenantId = '' } = usePortalContext().context
  const { forCompany: mayDispatch } = useMayDecide(tenantId)
  const [isAdding, setAdding] = useState(false)
  const [shown, show] = useState<Dispatch | null>(null)
  const { mutate, isPending } = useSave(takeNextStep, {
    success: (status) => ({ title: 'Success', description: `Dispatch marked as ${status}` }),
    failure: { title: 'Error', description: 'Failed to update dispatch' },
    refresh: ['commissary_transfer_headers'],
  })
  const columns = useMemo(
    (): DataColumn<Dispatch>[] => [
      ...COLUMNS,
      {
        key: 'actions',
        header: 'Actions',
        width: 130,
        sortable: false,
        csv: false,
        cell: (dispatch) =>
          mayDispatch &&
          NEXT_STEP[dispatch.status] && (
            <Button size="sm" variant="outline" disabled={isPending} onClick={() => mutate(dispatch)}>
              {NEXT_STEP[dispatch.status]!.label}
            </Button>
          ),
      },
    ],
    [isPending, mayDispatch, mutate],
  )
  return (
    <>
      <DataTable
        title="Commissary / Central Kitchen"
        source={useMemo(() => dispatchesOf(tenantId), [tenantId])}
        columns={columns}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={show}
        empty={{
          title: 'No commissary dispatches found.',
          description: 'A dispatch says what is on its way and moves no stock. A stock transfer does.',
        }}
        actions={
          mayDispatch && (
            <Button onClick={() => setAdding(true)}>
              <Plus />
              New Dispatch
            </Button>
          )
        }
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)}>
        <NewDispatch tenantId={tenantId} />
      </FormDialog>
      {/* All that is known of what is on its way stands in the notes, which are longer than a line of the list. */}
      {shown && (
        <RecordFacts
          title={shown.transfer_number ?? 'Dispatch'}
          onClose={() => show(null)}
          facts={[
            { label: 'From', value: shown.kitchen?.name ?? '—' },
            { label: 'To', value: shown.store?.name ?? '—' },
            { label: 'Notes', value: shown.notes || '—' },
            { label: 'Dispatched', value: dateTime(shown.dispatched_at) },
            { label: 'Received', value: dateTime(shown.received_at) },
          ]}
        />
      )}
    </>
  )
}

function NewDispatch({ tenantId }: { tenantId: string }) {
  const { isDemoMode } = usePortalContext()
  const { data: branches } = useQuery(workingBranchesOf(tenantId, isDemoMode))
  const options = branchOptions(branches)
  const form = useRecordForm({
    schema: dispatchSchema,
    record: {},
    save: createDispatch(tenantId),
    success: ({ transfer_number }) => ({
      title: 'Success',
      description: `Commissary dispatch ${transfer_number} created`,
    }),
    failure: { title: 'Error', description: 'Failed to create dispatch' },
    refresh: ['commissary_transfer_headers'],
  })
  const chosen = form.watch(['commissary_branch_id', 'destination_branch_id'])
  return (
    <RecordForm
      form={form}
      title="Create Commissary Dispatch"
      subtitle="A note of what is on its way. It moves no stock."
      saveLabel="Create Dispatch"
      savingLabel="Creating..."
      incomplete={!chosen.every(Boolean)}
    >
      <FormField control={form.control} name="commissary_branch_id" label="From (Commissary)">
        {(field) => <SearchSelect {...field} options={options} placeholder="Central kitchen / commissary" />}
      </FormField>
      <FormField control={form.control} name="destination_branch_id" label="To (Store)">
        {(field) => <SearchSelect {...field} options={options} placeholder="Destination store" />}
      </FormField>
      <FormField control={form.control} name="notes" label="Notes">
        {(field) => <Textarea {...field} rows={2} placeholder="Notes (optional)" />}
      </FormField>
    </RecordForm>
  )
}
