import { CashUpCountDialog } from './CashUpCountDialog'
import { DayEndDialog } from './DayEndDialog'
import { MissedDaysDialog } from './MissedDaysDialog'
import { ShiftReportDialog } from './ShiftReportDialog'
import { WaiterCashUpDialog } from './WaiterCashUpDialog'
import { WhatsNext } from './WhatsNext'

/** From the shift's figures to the end of the day. Fetched when the first of them is opened. */
export default function CashUpDialogs() {
  return (
    <>
      <ShiftReportDialog />
      <WaiterCashUpDialog />
      <CashUpCountDialog />
      <WhatsNext />
      <MissedDaysDialog />
      <DayEndDialog />
    </>
  )
}
