import { lazy, Suspense, useState } from 'react'
import type { DialogName } from './till'
import { useTillDialog, useTillState } from './useTill'

const HDCStartDialog = lazy(() => import('@/terminal/pastDay/HDCStartDialog'))
const CompleteSyncPanel = lazy(() =>
  import('@/terminal/sync/CompleteSyncPanel').then(({ CompleteSyncPanel }) => ({
    default: CompleteSyncPanel,
  })),
)

/** Those of the terminal itself. Few shifts need one, so each is fetched when it is first opened. */
export function TerminalDialogs() {
  const session = useTillState(({ place }) => place.session)
  const completeSync = useFetchedDialog('completeSync')
  const pastDay = useFetchedDialog('pastDay')
  const { branch_id: branchId, customer_id: tenantId, terminal_id: terminalId } = session ?? {}
  if (!branchId || !tenantId) return null
  return (
    <Suspense>
      {completeSync && (
        <CompleteSyncPanel
          {...completeSync}
          branchId={branchId}
          tenantId={tenantId}
          terminalCode={session?.terminal_code}
        />
      )}
      {pastDay && (
        <HDCStartDialog
          {...pastDay}
          tenantId={tenantId}
          branchId={branchId}
          terminalId={terminalId ?? null}
        />
      )}
    </Suspense>
  )
}

function useFetchedDialog(name: DialogName) {
  const { open, onOpenChange } = useTillDialog(name)
  const [isWanted, want] = useState(false)
  if (open && !isWanted) want(true)
  return isWanted ? { open, onOpenChange } : null
}
