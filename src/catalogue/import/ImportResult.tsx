import { CircleCheck, CircleX } from 'lucide-react'
import type { ReactNode } from 'react'
import { count } from '@/shared/officeText'
import { Badge } from '@/ui/figures/Badge'
import { ImportRows } from './ImportRows'
import type { ImportBatch, ImportFault } from './importBatches'

export function countsOf(batch: ImportBatch) {
  const updated = batch.overwritten_rows ?? 0
  return {
    created: (batch.committed_rows ?? 0) - updated,
    updated,
    skipped: batch.skipped_rows ?? 0,
    errors: batch.failed_rows ?? 0,
    invalid: batch.invalid_rows ?? 0,
  }
}

interface ImportResultProps {
  batch: ImportBatch
  faults: readonly ImportFault[]
  /** What to do next. */
  children: ReactNode
}

export function ImportResult({ batch, faults, children }: ImportResultProps) {
  const { created, updated, skipped, errors, invalid } = countsOf(batch)
  const hasFailed = batch.status === 'failed'
  return (
    <section className="grid grid-cols-1 gap-4">
      <div className="flex flex-col items-center gap-3 py-4 text-center">
        {hasFailed ? (
          <CircleX aria-hidden className="size-10 text-destructive" />
        ) : (
          <CircleCheck aria-hidden className="size-10 text-success" />
        )}
        <h2 className="font-semibold text-lg">{hasFailed ? 'Import failed' : 'Import committed'}</h2>
        <p className="flex flex-wrap justify-center gap-2">
          <Badge variant="success">{count(created)} created</Badge>
          <Badge variant="info">{count(updated)} updated</Badge>
          <Badge variant="secondary">{count(skipped)} skipped</Badge>
          {invalid > 0 && <Badge variant="warning">{count(invalid)} invalid</Badge>}
          {errors > 0 && <Badge variant="destructive">{count(errors)} errors</Badge>}
        </p>
        <p className="text-muted-foreground">
          Audit log saved. Batch can be rolled back from Global Admin within 7 days.
        </p>
        {children}
      </div>
      {faults.length > 0 && (
        <ImportRows
          label="Rows that were not imported"
          rows={faults.map(({ rowNumber, errors, name }) => ({ rowNumber, errors, raw: { name } }))}
        />
      )}
    </section>
  )
}
