import { lazy, Suspense, useState } from 'react'
import { ManagerOverrideDialog } from '@/terminal/staff/ManagerOverrideDialog'
import { ExitTerminalQuestion } from '../quick/ExitTerminalQuestion'
import { DamagedStoreQuestion, OfflineExitQuestion, OfflineResetQuestion } from './questions'
import { useFetchedDialog } from './TerminalDialogs'
import { useTillDialog, useTillState } from './useTill'

const SalesReportsDialog = lazy(() => import('../reports/SalesReportsDialog'))
const DocumentDialogs = lazy(() => import('../documents/DocumentDialogs'))
const CashUpDialogs = lazy(() => import('../cash-up/CashUpDialogs'))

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

function Documents() {
  const isOpen = useTillState(({ dialogs }) =>
    Boolean(dialogs.reprint ?? dialogs.recallDocuments ?? dialogs.recallQuote),
function CashUp() {
  const isOpen = useTillState(({ dialogs }) =>
    Boolean(
      dialogs.cashUp ??
        dialogs.cashUpDone ??
        dialogs.shiftReport ??
        dialogs.waiterCashUp ??
        dialogs.missedDays ??
        dialogs.dayEnd,
    ),
  )
  const [isWanted, want] = useState(false)
  if (isOpen && !isWanted) want(true)
  return (
    isWanted && (
      <Suspense>
        <DocumentDialogs />
        <CashUpDialogs />
      </Suspense>
    )
  )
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
