import { useMutation } from '@tanstack/react-query'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import {
  AlertDialog,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/layers/AlertDialog'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { isIncomplete, removedRows, type WipeReport, wipeSandbox } from './sandbox'

export type WipeMode = 'wipe' | 'go-live'

interface SandboxWipeDialogProps {
  mode: WipeMode
  branchId: string
  branchName: string
  onLive: () => void
  onWiped?: () => void
  onClose: () => void
}

export function SandboxWipeDialog(props: SandboxWipeDialogProps) {
  const { mode, branchId, branchName, onLive, onWiped, onClose } = props
  const goesLive = mode === 'go-live'
  const wipe = useMutation({
    mutationFn: () => wipeSandbox(branchId, goesLive),
    onSuccess(report) {
      const removed = removedRows(report)
      const restored = report.restored_movements ?? 0
      if (isIncomplete(report)) {
        notify.error('Some test rows could not be removed. The branch stays in sandbox mode.')
      } else if (goesLive) {
        onLive()
        notify.success(
          `Live — sandbox disabled. Removed ${removed} test rows, restored ${restored} stock movements.`,
        )
      } else {
        notify.success(
          `Sandbox wipe complete — ${removed} test rows removed, ${restored} stock movements restored`,
        )
      }
      onWiped?.()
    },
    onError: (error) => notify.error(failureText(error, 'Sandbox wipe failed')),
  })

  return (
    <AlertDialog open onOpenChange={(open) => !open && !wipe.isPending && onClose()}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>
            {goesLive ? 'Go live — disable sandbox' : 'Wipe sandbox rows only'}
          </AlertDialogTitle>
          <AlertDialogDescription>
            {goesLive ? (
              <>
                Deletes every test-tagged row for <b>{branchName}</b>, restores any stock those test sales
                consumed, and turns Sandbox mode off. Real transactions are never touched.
              </>
            ) : (
              <>
                Deletes only rows tagged as test for <b>{branchName}</b>, and restores any stock those test
                sales/movements consumed. Real transactions are untouched.
              </>
            )}
          </AlertDialogDescription>
        </AlertDialogHeader>
        {wipe.data ? (
          <Report report={wipe.data} />
        ) : (
          <Alert title="Safe surgical wipe">Only rows where is_sandbox = true will be removed.</Alert>
        )}
        <AlertDialogFooter className="gap-2">
          {wipe.data ? (
            <Button onClick={onClose}>Done</Button>
          ) : (
            <>
              <Button variant="outline" disabled={wipe.isPending} onClick={onClose}>
                Cancel
              </Button>
              <Button variant="destructive" disabled={wipe.isPending} onClick={() => wipe.mutate()}>
                {wipe.isPending ? 'Wiping…' : goesLive ? 'Wipe & go live' : 'Wipe sandbox rows'}
              </Button>
            </>
          )}
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}

function outcomeOf({ error, deleted, restored }: WipeReport['results'][string]): string {
  if (error) return `error: ${error}`
  if (deleted !== undefined) return `${deleted} deleted`
  return restored === undefined ? '' : `${restored} restored`
}

function Report({ report }: { report: WipeReport }) {
  return (
    <div className="text-control">
      {report.restored_movements !== undefined && (
        <p className="mb-2">Restored {report.restored_movements} stock movements.</p>
      )}
      <dl className="grid max-h-60 grid-cols-[1fr_auto] gap-x-4 overflow-y-auto">
        {Object.entries(report.results).map(([table, result]) => (
          <div key={table} className="contents">
            <dt className={result.error ? 'text-destructive' : 'text-muted-foreground'}>{table}</dt>
            <dd className="text-right tabular-nums">{outcomeOf(result)}</dd>
          </div>
        ))}
      </dl>
    </div>
  )
}
