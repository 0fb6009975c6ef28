import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import { useHqEditGuard } from '@/catalogue/governance/useHqEditGuard'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { count, day, figure, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Select } from '@/ui/fields/Select'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { confirm } from '@/ui/layers/confirm'
import { PageHeader } from '@/ui/page/PageHeader'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { BatchDetail } from './BatchDetail'
import {
  PRODUCTION_STATUSES,
  type ProductionBatch,
  productionBatchesOf,
  productionTotalsQuery,
  setProductionBatchStatus,
  statusLabel,
  varianceText,
} from './batches'
import { NewBatch } from './NewBatch'

const totalCost = ({ cost_per_unit, quantity_produced }: ProductionBatch) =>
  (cost_per_unit ?? 0) * (quantity_produced ?? 0)

const COLUMNS: DataColumn<ProductionBatch>[] = [
  {
    key: 'product',
    header: 'Product',
    sortable: false,
    cell: ({ products }) => (
      <>
        {products?.name ?? 'Unknown Product'}
        {products?.sku && <span className="ml-2 text-muted-foreground text-xs">{products.sku}</span>}
      </>
    ),
  },
  {
    key: 'batch_number',
    header: 'Batch #',
    width: 156,
    searchable: true,
    sortable: false,
    hideOnPhone: true,
  },
  {
    key: 'quantity_produced',
    header: 'Qty',
    width: 80,
    numeric: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ quantity_produced, unit }) => `${figure(quantity_produced ?? 0)} ${unit ?? ''}`,
  },
  {
    key: 'cost_per_unit',
    header: 'Cost/Unit',
    width: 80,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ cost_per_unit }) => money(cost_per_unit),
  },
  {
    key: 'cost',
    header: 'Total Cost',
    width: 90,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: (batch) => money(totalCost(batch)),
  },
  {
    key: 'yield_variance_pct',
    header: 'Yield Var%',
    width: 80,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ yield_variance_pct: variance }) =>
      variance ? (
        <span className={variance > 0 ? 'text-success' : 'text-destructive'}>
          {`${varianceText(variance)} ${variance > 0 ? '↑' : '↓'}`}
        </span>
      ) : (
        '—'
      ),
  },
  {
    key: 'production_date',
    header: 'Date',
    width: 96,
    hideOnPhone: true,
    cell: ({ production_date }) => day(production_date),
  },
  {
    key: 'expiry_date',
    header: 'Expiry',
    width: 96,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ expiry_date }) => day(expiry_date),
  },
  {
    key: 'by',
    header: 'By',
    width: 84,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ profiles }) => profiles?.full_name ?? '—',
  },
]

/** What is done with a batch next, in the words of its row. */
const STEPS = [
  { value: 'in_progress', label: 'In Progress' },
  { value: 'quality_check', label: 'QC' },
  { value: 'completed', label: 'Complete' },
  { value: 'rejected', label: 'Reject' },
]

export default function ProductionBatchesPage() {
  const { tenantId = '', branchId = '' } = usePortalContext().context
  // A batch is one branch's own: only who may edit is head office's rule, and nothing here is saved for all branches.
  const { canEdit, banner } = useHqEditGuard('Manufacturing')
  const { data: totals } = useQuery(productionTotalsQuery(branchId))
  const [isAdding, setAdding] = useState(false)
  const [shown, show] = useState<ProductionBatch | null>(null)
  const { mutate, isPending } = useSave(setProductionBatchStatus, {
    success: 'Status updated',
    refresh: ['production_batches', 'branch_stock', 'stock_list'],
  })
  const change = useCallback(
    async (batch: ProductionBatch, status: string) => {
      const isAgreed =
        status !== 'rejected' ||
        (await confirm({
          title: `Reject ${batch.batch_number}?`,
          consequence: 'What was made is thrown away. Its ingredients leave the stock all the same.',
          action: 'Reject',
          destructive: true,
        }))
      if (isAgreed) mutate({ batch, status })
    },
    [mutate],
  )
  const columns = useMemo(
    (): DataColumn<ProductionBatch>[] => [
      ...COLUMNS,
      {
        key: 'status',
        header: 'Status',
        width: 124,
        sortable: false,
        cell: (batch) =>
          canEdit ? (
            <Select
              aria-label={`Status of ${batch.batch_number}`}
              className="h-control-sm"
              options={STEPS}
              value={batch.status}
              disabled={isPending}
              onValueChange={(status) => void change(batch, status)}
            />
          ) : (
            statusLabel(batch.status)
          ),
      },
    ],
    [canEdit, isPending, change],
  )
  return (
    <>
      <PageHeader
        title="Production Management"
        subtitle="Track manufacturing batches with recipe-linked BOM & yield variance"
        actions={
          <Button disabled={!canEdit} onClick={() => setAdding(true)}>
            <Plus />
            New Batch
          </Button>
        }
      />
      {!canEdit && banner}
      <StatRow>
        <StatCard label="Total Batches" value={count(totals?.batches)} sub="ever made here" />
        <StatCard label="In Progress" value={count(totals?.in_progress)} sub="not in stock yet" />
        <StatCard label="Completed" value={count(totals?.completed)} sub="in stock" />
        <StatCard label="Total Cost" value={money(totals?.cost)} sub="of all batches" />
      </StatRow>
      <DataTable
        label="Production Batches"
        source={useMemo(() => productionBatchesOf(branchId), [branchId])}
        columns={columns}
        filters={[{ key: 'status', label: 'Status', kind: 'choice', options: PRODUCTION_STATUSES }]}
        defaultSort={{ key: 'production_date', direction: 'desc' }}
        onRowClick={show}
        empty={{ title: 'No production batches found' }}
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)} className="sm:max-w-3xl">
        <NewBatch place={{ tenantId, branchId }} />
      </FormDialog>
      <BatchDetail batch={shown} onClose={() => show(null)} />
    </>
  )
}
