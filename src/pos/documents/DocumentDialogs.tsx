/*
 * Mounts the document dialogs together and passes them no props; LoadQuoteDialog, for one, takes
 * its open state from useTillDialog.
 */
import { ChangePaymentTypeDialog } from './ChangePaymentTypeDialog'
import { LoadQuoteDialog } from './LoadQuoteDialog'
import { RecallDocumentsDialog } from './RecallDocumentsDialog'
import { TodaysInvoicesDialog } from './TodaysInvoicesDialog'

/** Fetched when one of them is first opened. */
export default function DocumentDialogs() {
  return (
    <>
      <TodaysInvoicesDialog />
      <RecallDocumentsDialog />
      <ChangePaymentTypeDialog />
      <LoadQuoteDialog />
    </>
  )
}
