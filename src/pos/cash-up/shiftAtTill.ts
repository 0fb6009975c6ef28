import { isShiftCounted } from '@/dayend/terminalShiftClosures'
import type { Shift } from '@/terminal/cashup/drawer'
import { checkCashSession } from '../till/gates/cashSession'
import type { Till } from '../till/till'

/**
 * The shift that is open at this till, also while a day end that was made without it keeps the till locked. Null where
 * none is, or where its drawer has been counted.
 */
export async function shiftAtTill(till: Till): Promise<Shift | null> {
  const { place, shift } = till.read()
  const { branch_id: branchId, terminal_id: terminalId } = place.session ?? {}
  if (!branchId || !terminalId) return null
  const { cashSessionId: id, openedAt, openingFloat, tradingDate } = shift
  if (id && openedAt && !(await isShiftCounted(branchId, [id]))) {
    return { id, branchId, terminalId, openedAt, openingFloat, tradingDate }
  }
  const open = await checkCashSession(branchId, terminalId)
  return (
    open && {
      id: open.id,
      branchId,
      terminalId,
      openedAt: open.opened_at,
      openingFloat: open.opening_balance,
      tradingDate: open.trading_date,
    }
  )
}
