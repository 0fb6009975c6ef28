import { clearProblem, showProblem } from '@/auth/problem'
import type { Till } from '../till/till'
import { recallOrder } from './heldOrderActions'
import { readOrdersOfBranch, readOrdersOnDevice, voucherCodeOf } from './heldOrders'
import { mayBeVoucher, readVoucherCode } from './voucherCode'

export const NO_SUCH_VOUCHER = 'Voucher not found or already paid/expired'

/** Brings the order of a kiosk's voucher to the screen. False for a code that is none. */
export async function loadVoucher(till: Till, text: string): Promise<boolean> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId || !mayBeVoucher(text)) return false
  const scanned = readVoucherCode(text)
  if (scanned && scanned.branchId !== branchId) {
    showProblem('This voucher is for another branch')
    return true
  }
  const code = scanned?.code ?? text.trim().toUpperCase()
  try {
    // The guest may have been faster than the list, which is read every few seconds.
    const orders = [...(await readOrdersOnDevice(branchId)), ...(await readOrdersOfBranch(branchId))]
    const order = orders.find((each) => voucherCodeOf(each) === code)
    // What was typed may be a word.
    if (!order && !scanned) return false
    clearProblem()
    if (order) await recallOrder(till, order)
    else showProblem(NO_SUCH_VOUCHER)
  } catch (error) {
    if (!scanned) return false
    showProblem(error)
  }
  return true
}
