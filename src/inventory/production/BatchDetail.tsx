import { useQuery } from '@tanstack/react-query'
import { day, figure, money } from '@/shared/officeText'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Facts } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { batchIngredientsQuery, type ProductionBatch, statusLabel, varianceText } from './batches'

interface BatchDetailProps {
  /** Closed without one. */
  batch: ProductionBatch | null
  onClose: () => void
}

export function BatchDetail({ batch, onClose }: BatchDetailProps) {
  return (
    <Dialog open={batch !== null} onOpenChange={(open) => open || onClose()}>
      <DialogContent className="sm:max-w-2xl" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{`Batch Detail — ${batch?.batch_number ?? ''}`}</DialogTitle>
        </DialogHeader>
        {batch && <Detail batch={batch} />}
      </DialogContent>
    </Dialog>
  )
}

function Detail({ batch }: { batch: ProductionBatch }) {
  const { data, error, refetch } = useQuery(batchIngredientsQuery(batch.id))
  return (
    <DialogBody className="grid gap-4">
      <Facts
        facts={[
          { label: 'Product', value: batch.products?.name ?? '—' },
          { label: 'Status', value: statusLabel(batch.status) },
          { label: 'Quantity', value: `${figure(batch.quantity_produced ?? 0)} ${batch.unit ?? ''}` },
          { label: 'Cost/Unit', value: money(batch.cost_per_unit) },
          { label: 'Expected Yield', value: figure(batch.expected_yield ?? 0) },
          { label: 'Actual Yield', value: figure(batch.actual_yield ?? 0) },
          { label: 'Yield Variance', value: varianceText(batch.yield_variance_pct) },
          { label: 'Expiry', value: day(batch.expiry_date) },
          { label: 'Produced By', value: batch.profiles?.full_name ?? '—' },
          ...(batch.notes ? [{ label: 'Notes', value: batch.notes }] : []),
        ]}
      />
      <h3 className="font-semibold">Ingredients Consumed</h3>
      {error && <LoadError what="The list of ingredients" error={error} onRetry={refetch} />}
      {!data && !error && <Skeleton className="h-24" />}
      {data?.length === 0 && (
        <p className="text-muted-foreground">No ingredient data recorded for this batch</p>
      )}
      {data && data.length > 0 && (
        <Table>
          <TableHeader>
            <TableRow>
              <TableHead>Ingredient</TableHead>
              <TableHead numeric>Expected</TableHead>
              <TableHead numeric>Actual</TableHead>
              <TableHead numeric>Variance%</TableHead>
              <TableHead numeric className="max-sm:hidden">
                Cost
              </TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {data.map((line) => (
              <TableRow key={line.id}>
                <TableCell>{line.products?.name ?? '—'}</TableCell>
                <TableCell numeric>{figure(line.expected_qty ?? 0)}</TableCell>
                <TableCell numeric>{`${figure(line.actual_qty ?? 0)} ${line.unit ?? ''}`}</TableCell>
                <TableCell numeric>{varianceText(line.variance_pct)}</TableCell>
                <TableCell numeric className="max-sm:hidden">
                  {money((line.actual_qty ?? 0) * (line.unit_cost ?? 0))}
                </TableCell>
              </TableRow>
            ))}
          </TableBody>
        </Table>
      )}
    </DialogBody>
  )
}
