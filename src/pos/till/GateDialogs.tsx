import { lazy, Suspense, useState } from 'react'
import { ManagerOverrideDialog } from '@/terminal/staff/ManagerOverrideDialog'
import { ExitTerminalQuestion } from '../quick/ExitTerminalQuestion'
import { DamagedStoreQuestion, OfflineExitQuestion, OfflineResetQuestion } from './questions'
import { useFetchedDialog } from './TerminalDialogs'
import type { DialogName } from './till'
import { useTillDialog, useTillState } from './useTill'

const SalesReportsDialog = lazy(() => import('../reports/SalesReportsDialog'))
const CashUpDialogs = lazy(() => import('../cash-up/CashUpDialogs'))
const DocumentDialogs = lazy(() => import('../documents/DocumentDialogs'))

/** Those that open over the gates as well as over the sale. */
export function GateDialogs() {
  return (
    <>
      <ExitTerminalQuestion />
      <OfflineExitQuestion />
      <OfflineResetQuestion />
      <DamagedStoreQuestion />
      <SalesReports />
      <Documents />
      <CashUp />
      <ManagerOverride />
    </>
  )
}

function SalesReports() {
  const isWanted = useFetchedDialog('salesReports') !== null
  return <Suspense>{isWanted && <SalesReportsDialog />}</Suspense>
}

/** Fetched when the first of them is opened. */
function useIsAnyWanted(...names: DialogName[]): boolean {
  const isOpen = useTillState(({ dialogs }) => names.some((name) => dialogs[name] !== undefined))
  const [isWanted, want] = useState(false)
  if (isOpen && !isWanted) want(true)
  return isWanted
}

function Documents() {
  const isWanted = useIsAnyWanted('reprint', 'recallDocuments', 'recallQuote')
  return <Suspense>{isWanted && <DocumentDialogs />}</Suspense>
}

function CashUp() {
  const isWanted = useIsAnyWanted(
    ...(['cashUp', 'cashUpDone', 'shiftReport', 'waiterCashUp', 'missedDays', 'dayEnd'] as const),
  )
  return <Suspense>{isWanted && <CashUpDialogs />}</Suspense>
}

function ManagerOverride() {
  const { open, input, answer, onOpenChange } = useTillDialog('managerOverride')
  const session = useTillState(({ place }) => place.session)
  return (
    <ManagerOverrideDialog
      {...input}
      open={open}
      onOpenChange={onOpenChange}
      onAuthorized={answer}
      branchId={session?.branch_id}
      tenantId={session?.customer_id}
    />
  )
}
