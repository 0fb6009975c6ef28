import type { OrderActionCallbacks } from '../order/orderButtons'
import { openShiftReport } from '../reports/openReports'
import type { Till } from '../till/till'
import { hasTillPermission } from '../till/tillRights'
import { startCashUp } from './cashUp'

/** What the till offers at the end of a shift, and on the way there. */
export function shiftActions(till: Till): OrderActionCallbacks {
  const mayCount = hasTillPermission(till, 'cash_off')
  return {
    onCashUp: mayCount ? () => void startCashUp(till) : undefined,
    onCloseShift: mayCount ? () => void startCashUp(till, { closesShift: true }) : undefined,
    onShiftReport: hasTillPermission(till, 'print_waiter_report')
      ? () => void openShiftReport(till)
      : undefined,
    onWaiterCashUp: () => void till.ask('waiterCashUp'),
  }
}
