import { count } from '@/shared/officeText'
import { Progress } from '@/ui/figures/Progress'
import { Alert } from '@/ui/page/Alert'
import type { ImportProgress } from './importBatches'

/** An import under way, or one that has stopped. */
export function ImportRun({ progress, error }: { progress: ImportProgress | null; error: string | null }) {
  if (error) {
    return (
      <Alert className="mb-3" variant="destructive" title={`Commit failed: ${error}`}>
        What was imported so far is safe. Go on when the line is back, here or under History: nothing is
        imported twice.
      </Alert>
    )
  }
  if (!progress) return null
  const { step, done, total } = progress
  return (
    <div role="status" className="mb-3 grid gap-2">
      <p className="tabular-nums">
        {step} {count(done)} of {count(total)} rows…
      </p>
      <Progress label={step} value={done} max={total} />
    </div>
  )
}
