/*
 * Lists a tenant's batch updates and lets its user create, open, execute or delete them. Rows come
 * from `batchUpdatesOf`, and a click on one opens `BatchForm` in a dialog that reads the batch by
 * its id. Creating, executing and deleting go through `guard` and are offered or enabled only with
 * `canEdit`. After an execution or deletion, the queries it touched are refreshed.
 */
import { Plus } from 'lucide-react'
import { useMemo } from 'react'
import { useHqEditGuard } from '@/catalogue/governance/useHqEditGuard'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { deleteRow } from '@/core/writes'
import { dateTime, day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { PageHeader } from '@/ui/page/PageHeader'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useSave } from '@/ui/record/useSave'
import { PRODUCT_QUERIES } from '../products/products'
import { BatchForm } from './BatchForm'
import { batchUpdatesOf, executeBatch, readBatch } from './batchUpdates'

/**
 * Derived from the source, so a change to what it selects shows up as a type error in the columns.
 */
type Batch = RowOf<ReturnType<typeof batchUpdatesOf>>

/**
 * No column can be sorted by the user: the order is the table's default, by `created_at`, which
 * isn't shown.
 */
const COLUMNS: DataColumn<Batch>[] = [
  {
    key: 'name',
    header: 'Name',
    searchable: true,
    sortable: false,
  },
  {
    key: 'description',
    header: 'Description',
    sortable: false,
    hideOnPhone: true,
  },
  {
    key: 'activation_date',
    header: 'Activation Date',
    width: 140,
    sortable: false,
    hideOnPhone: true,
    cell: ({ activation_date }) => day(activation_date),
  },
  {
    key: 'status',
    header: 'Status',
    width: 120,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status }) => <State>{status}</State>,
  },
  {
    key: 'executed_at',
    header: 'Executed',
    width: 170,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ executed_at }) => dateTime(executed_at),
  },
]

/**
 * Must stay the first part of the dialog's `queryKey` as well.
 */
const LIST = ['batch_updates']

export default function BatchUpdatesPage() {
  const { tenantId } = usePortalContext().context
  // Without a tenant nothing is drawn, so the component below, with its hooks and queries, can
  // count on an id.
  return tenantId ? <BatchUpdates tenantId={tenantId} /> : null
}

function BatchUpdates({ tenantId }: { tenantId: string }) {
  const { canEdit, guard, banner } = useHqEditGuard('Batch Updates')
  const { open, openNew } = useOpenRecord()
  // Executing changes products as well as the batch, so their queries are refreshed too. Otherwise
  // product lists could go on showing the old prices.
  const execution = useSave(({ id }: Batch) => executeBatch(id), {
    success: 'Batch executed — all changes applied',
    refresh: [...LIST, ...PRODUCT_QUERIES],
  })
  // A deletion leaves products as they are, so the list of batches is enough.
  const deletion = useSave(({ id }: Batch) => deleteRow('batch_updates', id), {
    success: 'Deleted',
    refresh: LIST,
  })
  // Shared by the button in the header and the one in the empty table, so both pass the guard.
  const add = () => guard('New batch', openNew)

  return (
    <>
      <PageHeader
        title="Batch Updates"
        actions={
          <Button disabled={!canEdit} onClick={add}>
            <Plus /> New Batch
          </Button>
        }
      />
      {banner}
      <DataTable
        label="Update Batches"
        fill
        source={useMemo(() => batchUpdatesOf(tenantId), [tenantId])}
        columns={[
          ...COLUMNS,
          {
            key: 'actions',
            header: 'Actions',
            width: 120,
            sortable: false,
            csv: false,
            // Offered for drafts alone. `isPending` belongs to the one shared mutation, so while a
            // batch is being executed the buttons of all rows are disabled.
            cell: (batch) =>
              batch.status === 'draft' && (
                <Button
                  size="sm"
                  variant="outline"
                  disabled={!canEdit || execution.isPending}
                  onClick={() => guard(`Execute "${batch.name}"`, () => execution.mutate(batch))}
                >
                  Execute
                </Button>
              ),
          },
        ]}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={({ id }) => open(id)}
        rowMenu={(batch) =>
          canEdit && batch.status !== 'executed'
            ? [
                {
                  label: 'Delete',
                  // The menu tests for "not executed", which is wider than the "draft" of the
                  // Execute button: a batch in some other status could be deleted but not
                  // executed.
                  onSelect: () => guard(`Delete "${batch.name}"`, () => deletion.mutate(batch)),
                  destructive: true,
                },
              ]
            : []
        }
        empty={{
          title: 'No batch updates created yet.',
          action: canEdit ? { label: 'New Batch', onClick: add } : undefined,
        }}
      />
      <RecordDialog
        name="batch"
        queryKey={['batch_updates', tenantId]}
        read={(id) => readBatch(tenantId, id)}
        className="sm:max-w-4xl"
      >
        {(batch) => <BatchForm tenantId={tenantId} batch={batch} mayChange={canEdit} />}
      </RecordDialog>
    </>
  )
}
