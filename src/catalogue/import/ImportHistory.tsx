import { useQuery } from '@tanstack/react-query'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { counted } from '@/shared/counted'
import { count, dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { PRODUCT_QUERIES } from '../products/products'
import { countsOf } from './ImportResult'
import { continueImport, type ImportBatch, loadRecentImportBatches, rollBackImport } from './importBatches'
import { CSV_IMPORT_ENTITIES } from './importEntities'

const ROLL_BACK_DAYS = 7
const DAY_MS = 24 * 60 * 60 * 1000

/** Also one that has stopped half-way; the backend asks the same. Of workbooks nobody keeps what they have changed. */
const canBeTakenBack = ({ entity_type, status, committed_at, created_at }: ImportBatch) =>
  status === 'rolling_back' ||
  (status !== 'rolled_back' &&
    (entity_type ?? '') in CSV_IMPORT_ENTITIES &&
    Date.now() - new Date(committed_at ?? created_at).getTime() < ROLL_BACK_DAYS * DAY_MS)

const FIGURES = (
  [
    ['total_rows', 'Rows', 75],
    ['committed_rows', 'Committed', 105],
    ['overwritten_rows', 'Updated', 80],
    ['skipped_rows', 'Skipped', 80],
  ] as const
).map(
  ([key, header, width]): DataColumn<ImportBatch> => ({
    key,
    header,
    numeric: true,
    width,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: (batch) => count(batch[key]),
  }),
)

interface ImportHistoryProps {
  tenantId: string
  branches: readonly { id: string; name: string }[]
}

/** What was imported lately. Here one that has stopped goes on, and operators take one back. */
export function ImportHistory({ tenantId, branches }: ImportHistoryProps) {
  const { isGlobalAdmin } = usePortalContext()
  const { data, error, refetch, isFetching } = useQuery({
    queryKey: ['csv_import_batches', tenantId, 'recent'],
    queryFn: () => loadRecentImportBatches(tenantId),
  })
  const refresh = ['csv_import_batches', 'product_categories', 'patrons', 'sales', ...PRODUCT_QUERIES]
  const continuing = useSave(({ id }: ImportBatch) => continueImport(id), {
    success(batch) {
      const { created, updated, skipped, errors } = countsOf(batch)
      return `Imported ${created} new, ${updated} updated, ${skipped} skipped, ${errors} errors`
    },
    failure: 'The import could not go on',
    refresh,
  })
  const rollingBack = useSave(rollBackImport, {
    success: 'Import taken back',
    failure: 'The import was not taken back whole',
    refresh,
  })
  const isBusy = continuing.isPending || rollingBack.isPending

  async function rollBack(batch: ImportBatch) {
    const isAgreed = await confirm({
      title: `Take back "${batch.file_name ?? 'this import'}"?`,
      consequence: `${count(countsOf(batch).created)} new records will be removed, and ${count(countsOf(batch).updated)} overwritten ones get back what they said before. What was sold or changed since stays, switched off.`,
      action: 'Roll back',
      destructive: true,
    })
    if (isAgreed) rollingBack.mutate(batch)
  }

  const columns: DataColumn<ImportBatch>[] = [
    { key: 'created_at', header: 'When', width: 150, cell: (batch) => dateTime(batch.created_at) },
    { key: 'entity_type', header: 'Entity', width: 110, hideOnPhone: true },
    {
      key: 'branch',
      header: 'Branch',
      width: 120,
      hideOnPhone: 'entirely',
      value: ({ branch_id: id }) => (id ? (branches.find((branch) => branch.id === id)?.name ?? '—') : 'all'),
      cell: ({ branch_id: id }) =>
        id ? (branches.find((branch) => branch.id === id)?.name ?? '—') : <i>all</i>,
    },
    { key: 'file_name', header: 'File', hideOnPhone: true, cell: (batch) => batch.file_name || '—' },
    ...FIGURES,
    {
      key: 'status',
      header: 'Status',
      width: 110,
      cell: ({ status }) => (
        <State needs={status === 'failed' ? 'now' : undefined}>{(status ?? '').replace('_', ' ')}</State>
      ),
    },
    {
      key: 'actions',
      header: 'Actions',
      width: 120,
      sortable: false,
      csv: false,
      cell: (batch) => (
        <BatchActions
          batch={batch}
          isBusy={isBusy}
          onContinue={continuing.mutate}
          onRollBack={isGlobalAdmin ? rollBack : undefined}
        />
      ),
    },
  ]
  const kept = rollingBack.data ?? []
  return (
    <Section
      title="Recent import batches"
      note="Audit log of imports across this customer (all branches)."
      action={
        <Button size="sm" variant="outline" disabled={isFetching} onClick={() => refetch()}>
          {isFetching ? 'Loading…' : 'Refresh'}
        </Button>
      }
    >
      {isBusy && (
        <Alert
          className="mb-3"
          title={rollingBack.isPending ? 'Taking the import back…' : 'The import goes on…'}
        />
      )}
      {kept.length > 0 && (
        <Alert
          className="mb-3"
          variant="warning"
          title={`${counted(kept.length, 'record')} kept and switched off`}
        >
          Sold or changed since the import: {kept.slice(0, NAMED_KEPT).join(', ')}
          {kept.length > NAMED_KEPT && ` and ${count(kept.length - NAMED_KEPT)} more`}
        </Alert>
      )}
      <DataTable
        label="Recent import batches"
        rows={data}
        error={error}
        onRetry={refetch}
        columns={columns}
        inAddress={false}
        empty={{ title: 'No imports yet.' }}
      />
    </Section>
  )
}

const NAMED_KEPT = 20

interface BatchActionsProps {
  batch: ImportBatch
  isBusy: boolean
  onContinue: (batch: ImportBatch) => void
  onRollBack?: (batch: ImportBatch) => void
}

function BatchActions({ batch, isBusy, onContinue, onRollBack }: BatchActionsProps) {
  return (
    <div className="flex gap-2">
      {batch.status === 'validated' && (
        <Button size="sm" variant="outline" disabled={isBusy} onClick={() => onContinue(batch)}>
          Go on
        </Button>
      )}
      {onRollBack && canBeTakenBack(batch) && (
        <Button size="sm" variant="outline" disabled={isBusy} onClick={() => onRollBack(batch)}>
          Roll back
        </Button>
      )}
    </div>
  )
}
