/*
 * Gathers the dialogs that must be reachable whether a gate or the sale is on the screen. The
 * small questions are mounted directly, while reports, receiving, documents and cash-up are loaded
 * on demand under the dialog names they serve. The manager's PIN is asked for in one place: code
 * anywhere calls till.ask('managerOverride', …), ManagerOverride draws that request, and the
 * answer goes back to whoever asked.
 */
import { ManagerOverrideDialog } from '@/device/staff/ManagerOverrideDialog'
import { onDemand } from '@/shared/onDemand'
import { ExitTerminalQuestion } from '../../quick/ExitTerminalQuestion'
import { OnDemand } from '../OnDemand'
import { DamagedStoreQuestion, OfflineExitQuestion, OfflineResetQuestion } from '../questions'
import { SetupDialogs } from '../SetupDialogs'
import { useTillDialog, useTillState } from '../useTill'

/**
 * The import() sits inside a function, so the module is not fetched when this one loads. A static
 * import of the same module here would undo that.
 */
const SalesReportsDialog = onDemand(() => import('../../reports/SalesReportsDialog'))
const TillGrvReceiveScreen = onDemand(() => import('../../receiving/TillGrvReceiveScreen'))
const CashUpDialogs = onDemand(() => import('../../cash-up/CashUpDialogs'))
const DocumentDialogs = onDemand(() => import('../../documents/DocumentDialogs'))

/** Those that open over the gates as well as over the sale. */
export function GateDialogs() {
  return (
    <>
      <ExitTerminalQuestion />
      <OfflineExitQuestion />
      <OfflineResetQuestion />
      <DamagedStoreQuestion />
      <OnDemand names={['salesReports']}>
        <SalesReportsDialog />
      </OnDemand>
      <OnDemand names={['receiveGoods']}>
        <TillGrvReceiveScreen />
      </OnDemand>
      <OnDemand names={['reprint', 'recallDocuments', 'recallQuote']}>
        <DocumentDialogs />
      </OnDemand>
      <OnDemand names={['cashUp', 'cashUpDone', 'shiftReport', 'waiterCashUp', 'missedDays', 'dayEnd']}>
        <CashUpDialogs />
      </OnDemand>
      <SetupDialogs />
      <ManagerOverride />
    </>
  )
}

function ManagerOverride() {
  const { open, input, answer, onOpenChange } = useTillDialog('managerOverride')
  const session = useTillState(({ place }) => place.session)
  // There is nothing to draw until somebody has asked. The hooks stand above this line because
  // React needs them in the same order on each draw.
  if (!input) return null
  // The icon is taken out because it is drawn inside the description. What is left, such as
  // permission, title or onlineOnly, passes through the spread, and the props written after it
  // win, so a request cannot replace the branch or the answer.
  const { icon: Icon, ...request } = input
  return (
    <ManagerOverrideDialog
      {...request}
      description={
        Icon ? (
          <>
            <Icon aria-hidden className="mr-1 inline size-4 align-[-2px]" />
            {request.description}
          </>
        ) : (
          request.description
        )
      }
      open={open}
      onOpenChange={onOpenChange}
      onAuthorized={answer}
      branchId={session?.branch_id}
      tenantId={session?.customer_id}
    />
  )
}
