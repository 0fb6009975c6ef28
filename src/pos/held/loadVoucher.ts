import { clearProblem, showProblem } from '@/auth/problem'
import type { Till } from '../till/till'
import { recallOrder } from './heldOrderActions'
import { readOrdersOfBranch } from './heldOrders'
import { readVoucherCode } from './voucherCode'

export const NO_SUCH_VOUCHER = 'Voucher not found or already paid/expired'

/** Brings the order of a kiosk's voucher to the screen. False for a code that is none. */
export async function loadVoucher(till: Till, text: string): Promise<boolean> {
  const voucher = readVoucherCode(text)
  const branchId = till.read().place.session?.branch_id
  if (!voucher || !branchId) return false
  clearProblem()
  if (voucher.branchId !== branchId) {
    showProblem('This voucher is for another branch')
    return true
  }
  try {
    // The guest may have been faster than the list, which is read every few seconds.
    const order = (await readOrdersOfBranch(branchId)).find(({ id }) => id === voucher.id)
    if (order) await recallOrder(till, order)
    else showProblem(NO_SUCH_VOUCHER)
  } catch (error) {
    showProblem(error)
  }
  return true
}
