import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { failureText, isNoReply } from '@/shared/failures/failures'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Progress } from '@/ui/figures/Progress'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { LoadError } from '@/ui/page/LoadError'
import { isWriting, type RestorePoint, type RestoreProgress, type RestoreReport, runRestore } from './backups'
import { ReportFacts } from './ReportFacts'
import { SCOPES } from './scopes'

interface RestoreDialogProps {
  point: RestorePoint
  /** Whether it leads to a restore, or only shows what one would do. */
  restores: boolean
  onClose: () => void
}

const PREVIEW = 'restore-preview'

/** Compares a backup with what is there now, says what would be written, and writes it once somebody agrees. */
export function RestoreDialog({ point, restores, onClose }: RestoreDialogProps) {
  const client = useQueryClient()
  const isGlobal = point.backup_scope === 'global'
  const [progress, setProgress] = useState<RestoreProgress | null>(null)
  const [stopper] = useState(() => new AbortController())
  const preview = useQuery({
    queryKey: [PREVIEW, point.id],
    queryFn: ({ signal }) => runRestore(point.id, { dryRun: true, signal, onProgress: setProgress }),
    // Shops go on selling: what it says is true for the moment in which it was asked.
    gcTime: 0,
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
  })
  const restoring = useMutation({
    mutationFn: () =>
      runRestore(point.id, { dryRun: false, signal: stopper.signal, onProgress: setProgress }),
    onMutate: () => setProgress(null),
    // Whatever page was looked at may show something that came back.
    onSettled: () => client.invalidateQueries({ predicate: ({ queryKey }) => queryKey[0] !== PREVIEW }),
    onSuccess: ({ totalRestored, tablesProcessed }) =>
      notify.success('Restore Complete', {
        description: `${count(totalRestored)} records across ${count(tablesProcessed)} tables`,
      }),
    onError(error) {
      if (error !== stopper.signal.reason) return
      notify(
        isGlobal
          ? 'The restore was stopped. Companies that it had reached stay restored.'
          : 'The restore was stopped. Nothing has changed.',
      )
      onClose()
    },
  })
  /** The dialog stays until it is known whether the restore was stopped in time. */
  const close = () => (restoring.isPending ? stopper.abort() : onClose())
  const isTooLate = restoring.isPending && progress !== null && isWriting(progress)

  const scope = SCOPES[point.backup_scope ?? ''] ?? 'System'
  const asks = restores && !restoring.data
  const found = preview.data
  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || close()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>
            {asks ? `Restore This ${scope} Backup?` : restoring.data ? 'Restore Results' : 'Dry Run Results'}
          </DialogTitle>
          <DialogDescription>
            {[point.place, point.backup_name].filter(Boolean).join(' — ')}
          </DialogDescription>
        </DialogHeader>
        <DialogBody className="grid gap-4">
          {restoring.isPending ? (
            <Reading progress={progress}>
              {isTooLate
                ? 'Writing what is missing or has changed. This can’t be stopped any more.'
                : 'Comparing the backup with what is there now. Then it is written.'}
            </Reading>
          ) : restoring.data ? (
            <ReportFacts report={restoring.data} />
          ) : preview.error ? (
            <LoadError what="The comparison" error={preview.error} onRetry={preview.refetch} />
          ) : !found ? (
            <Reading progress={progress}>
              Comparing the backup with what is there now. Nothing is changed.
            </Reading>
          ) : (
            <>
              {restoring.error && (
                <Alert variant="destructive" title="Restore Failed">
                  {failureText(restoring.error)}
                  {isNoReply(restoring.error) && ' It may be restored all the same: then the list says so.'}
                </Alert>
              )}
              {restores && <WhatHappens report={found} scope={point.backup_scope} />}
              <ReportFacts report={found} />
            </>
          )}
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" disabled={isTooLate} onClick={close}>
            {asks ? 'Cancel' : 'Dismiss'}
          </Button>
          {asks && (
            <Button
              disabled={!found || found.totalRestored === 0 || restoring.isPending}
              onClick={() => restoring.mutate()}
            >
              {restoring.isPending ? 'Restoring...' : 'Yes, Restore'}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

function Reading({ progress, children }: { progress: RestoreProgress | null; children: ReactNode }) {
  const { rowsRead, rowsInAll } = progress ?? {}
  return (
    <div className="grid gap-2 py-4">
      <p>{children}</p>
      <Progress
        label="Records compared"
        value={rowsRead === rowsInAll ? null : (rowsRead ?? null)}
        max={rowsInAll}
      />
      <p className="text-muted-foreground text-xs tabular-nums">
        {progress ? `${count(rowsRead)} of ${count(rowsInAll)} records compared` : 'Reading the file'}
      </p>
    </div>
  )
}

/** What a store shares with others, such as its products, is in the company's file alone. */
const SET_BACK: Record<string, string> = {
  branch:
    'The store’s own prices, layouts and settings are set back to what they were. Products, which all stores share, only come back with the company’s backup.',
  terminal: 'The terminal’s own settings are set back to what they were.',
}

interface WhatHappensProps {
  report: RestoreReport
  scope: string | null
}

function WhatHappens({
  report: { totalRestored, tablesWithErrors, membersBack, details },
  scope,
}: WhatHappensProps) {
  if (totalRestored === 0) {
    return (
      <p>
        {tablesWithErrors > 0
          ? 'Nothing can be restored. Why not stands with the tables below.'
          : 'Nothing is missing, and nothing has changed since: there is nothing to restore.'}
      </p>
    )
  }
  return (
    <ul className="grid list-disc gap-1.5 pl-5">
      <li>
        {SET_BACK[scope ?? ''] ??
          'Products, prices, menus, layouts and settings are set back to what they were.'}
      </li>
      <li>Sales, stock, journals, documents and members only come back where they are missing.</li>
      <li>Roles, PINs, passwords and devices stay as they are now.</li>
      {Boolean(details.profiles?.restored) && (
        <li>
          People of a deleted company come back without a way to sign in. Give them their place in the User
          Directory and a role, and invite them anew.
        </li>
      )}
      {membersBack > 0 && (
        <li className="font-semibold">
          {count(membersBack)} {membersBack === 1 ? 'member returns' : 'members return'}. Some may have asked
          to be erased since.
        </li>
      )}
    </ul>
  )
}
