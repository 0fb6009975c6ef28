/*
 * Mounts the dialogs for setting up the terminal and looking into its troubles, each behind its
 * own OnDemand. Another part of the till asks for a dialog by name; OnDemand then mounts the
 * component here, which adds the ids of the session and the checks for permission. Those checks
 * are handed over as functions, so the dialog decides when to ask.
 */
import { Suspense } from 'react'
import { isAndroidTerminal } from '@/core/shell/platform'
import { onDemand } from '@/shared/onDemand'
import { requestDrawerOpen } from '../quick/cashDrawer'
import { openDiagnostics } from './gates/exits'
import { OnDemand } from './OnDemand'
import { allowSetup, allowStaffOnly } from './tillRights'
import { isAtLauncher, useTill, useTillDialog, useTillState } from './useTill'

const TerminalSettingsDialog = onDemand(() => import('@/terminal/settings/TerminalSettingsDialog'))
const ActivityLogDialog = onDemand(() => import('@/terminal/settings/ActivityLogDialog'))
const QzTraySetupDialog = onDemand(() => import('@/printing/setup/QzTraySetupDialog'))
const PrintFailureDialog = onDemand(() => import('@/printing/queue/PrintFailureDialog'))
/**
 * A file apart from the settings, since only Android terminals draw it.
 */
const AndroidCustomerDisplayCard = onDemand(
  () => import('@/customer-screens/display-setup/AndroidCustomerDisplayCard'),
)
const ConnectivityDiagnosticDialog = onDemand(
  () => import('@/terminal/connectivity/ConnectivityDiagnosticDialog'),
)

/** How this terminal works, and what it has met. They open from the locked screen too. */
export function SetupDialogs() {
  // One OnDemand for each name: opening one dialog doesn't mount the others, and a fault in one is
  // caught without taking its neighbours along. Once opened, a dialog stays mounted after it
  // closes.
  return (
    <>
      <OnDemand names={['terminalSettings']}>
        <TerminalSettings />
      </OnDemand>
      <OnDemand names={['qzSetup']}>
        <QzSetup />
      </OnDemand>
      <OnDemand names={['activityLog']}>
        <ActivityLog />
      </OnDemand>
      <OnDemand names={['connectivity']}>
        <Connectivity />
      </OnDemand>
      <OnDemand names={['printFailures']}>
        <FailedPrints />
      </OnDemand>
    </>
  )
}

function TerminalSettings() {
  const till = useTill()
  const { open, onOpenChange } = useTillDialog('terminalSettings')
  // Locked means either the launcher at the start or the one laid over a running sale.
  const isLocked = useTillState((state) => isAtLauncher(state) || state.staff.launcherOverlayOpen)
  const session = useTillState(({ place }) => place.session)
  // The display card is left out while locked because its changes don't pass through allowChanges.
  // Its own Suspense keeps the wait for its file inside the settings; otherwise the whole dialog
  // would give way to OnDemand's fallback. QZ setup is a dialog of its own, asked for by name.
  return (
    <TerminalSettingsDialog
      open={open}
      onOpenChange={onOpenChange}
      branchId={session?.branch_id}
      terminalId={session?.terminal_id}
      tenantId={session?.customer_id}
      allowChanges={() => allowSetup(till)}
      onTestDrawer={() => requestDrawerOpen(till, 'terminal_settings')}
      onSetUpQz={() => void till.ask('qzSetup')}
      onOpenDiagnostics={() => void openDiagnostics(till)}
      displayCard={
        // What it says is changed on the spot.
        isAndroidTerminal() &&
        !isLocked && (
          <Suspense>
            <AndroidCustomerDisplayCard terminalId={session?.terminal_id ?? null} />
          </Suspense>
        )
      }
    />
  )
}

function QzSetup() {
  const till = useTill()
  const { open, onOpenChange } = useTillDialog('qzSetup')
  return <QzTraySetupDialog open={open} onOpenChange={onOpenChange} mayChange={() => allowStaffOnly(till)} />
}

function ActivityLog() {
  const till = useTill()
  const { open, onOpenChange } = useTillDialog('activityLog')
  const session = useTillState(({ place }) => place.session)
  // Nobody may be active, as on a locked screen; staffId is then undefined.
  const waiter = useTillState(({ staff }) => staff.activeWaiter)
  return (
    <ActivityLogDialog
      open={open}
      onOpenChange={onOpenChange}
      tenantId={session?.customer_id}
      branchId={session?.branch_id}
      staffId={waiter?.id}
      mayClear={() => allowStaffOnly(till)}
    />
  )
}

function Connectivity() {
  const { open, onOpenChange } = useTillDialog('connectivity')
  // Needs nothing from the session, so it can open before a branch is known.
  return <ConnectivityDiagnosticDialog open={open} onOpenChange={onOpenChange} />
}

function FailedPrints() {
  const till = useTill()
  const { open, onOpenChange } = useTillDialog('printFailures')
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  // Without a branch nothing is drawn, even if the dialog counts as open. The banner that asks for
  // it is not drawn then either. The return stands below the hooks, which must run in every
  // render.
  if (!branchId) return null
  return (
    <PrintFailureDialog
      open={open}
      onOpenChange={onOpenChange}
      branchId={branchId}
      mayChange={() => allowStaffOnly(till)}
    />
  )
}
