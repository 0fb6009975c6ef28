import { useQuery } from '@tanstack/react-query'
import { day, figure, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { type Batch, batchesQuery } from './goods'

interface BatchPickerDialogProps {
  tenantId: string
  /** Its own batches alone can leave a branch. */
  branchId?: string | null
  productId: string
  selected: string | null
  onClose: () => void
  onDone: (batchId: string) => void
}

const COLUMNS: DataColumn<Batch>[] = [
  { key: 'batch_number', header: 'Batch', searchable: true },
  { key: 'expiry_date', header: 'Expiry', width: 120, cell: ({ expiry_date }) => day(expiry_date) },
  {
    key: 'quantity_remaining',
    header: 'Remaining',
    numeric: true,
    width: 116,
    cell: ({ quantity_remaining }) => (quantity_remaining === null ? '—' : figure(quantity_remaining)),
  },
  {
    key: 'cost_per_unit',
    header: 'Cost',
    numeric: true,
    width: 100,
    hideOnPhone: true,
    cell: ({ cost_per_unit }) => money(cost_per_unit),
  },
]

export function BatchPickerDialog(props: BatchPickerDialogProps) {
  const { tenantId, branchId = null, productId, selected, onClose, onDone } = props
  const { data, error, refetch } = useQuery(batchesQuery({ tenantId, branchId, productId }))
  const use: DataColumn<Batch> = {
    key: 'use',
    header: '',
    width: 90,
    sortable: false,
    csv: false,
    cell: ({ id }) => (
      <Button
        size="sm"
        variant={id === selected ? 'secondary' : 'outline'}
        aria-pressed={id === selected}
        onClick={() => onDone(id)}
      >
        Use
      </Button>
    ),
  }
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="sm:max-w-2xl" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>Pick batch (FEFO — earliest expiry first)</DialogTitle>
        </DialogHeader>
        <DialogBody>
          <DataTable
            label="Batches"
            inAddress={false}
            rows={data}
            error={error}
            onRetry={refetch}
            columns={[...COLUMNS, use]}
            empty={{ title: 'No active batches for this product.' }}
          />
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            Cancel
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
