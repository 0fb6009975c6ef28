/*
 * Mounts the dialogs for a complete sync and for capturing a past day, each fetched when it is
 * first opened. Both take their open state from the till and their ids from its session, and hand
 * them on as plain props.
 */
import { onDemand } from '@/shared/onDemand'
import { OnDemand } from './OnDemand'
import { useTillDialog, useTillState } from './useTill'

const HDCStartDialog = onDemand(() => import('@/terminal/capturePastDay/HDCStartDialog'))
/**
 * The panel is a named export, so it is wrapped as the default one that the loader looks for.
 */
const CompleteSyncPanel = onDemand(async () => ({
  default: (await import('@/terminal/sync/CompleteSyncPanel')).CompleteSyncPanel,
}))

/** Those of the terminal itself, which know nothing of the till. */
export function TerminalDialogs() {
  return (
    <>
      <OnDemand names={['completeSync']}>
        <CompleteSync />
      </OnDemand>
      <OnDemand names={['pastDay']}>
        <PastDay />
      </OnDemand>
    </>
  )
}

function CompleteSync() {
  const { open, onOpenChange } = useTillDialog('completeSync')
  const session = useTillState(({ place }) => place.session)
  // An empty id counts as missing too. Past this line both are known to be set, as the panel's
  // props need.
  if (!session?.branch_id || !session.customer_id) return null
  return (
    <CompleteSyncPanel
      open={open}
      onOpenChange={onOpenChange}
      branchId={session.branch_id}
      tenantId={session.customer_id}
      terminalCode={session.terminal_code}
    />
  )
}

function PastDay() {
  const { open, onOpenChange } = useTillDialog('pastDay')
  const session = useTillState(({ place }) => place.session)
  // The terminal's id may be missing and is then passed as null; branch and company may not.
  if (!session?.branch_id || !session.customer_id) return null
  return (
    <HDCStartDialog
      open={open}
      onOpenChange={onOpenChange}
      tenantId={session.customer_id}
      branchId={session.branch_id}
      terminalId={session.terminal_id ?? null}
    />
  )
}
