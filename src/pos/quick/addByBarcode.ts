import { clearProblem, showProblem } from '@/auth/problem'
import { notify } from '@/ui/layers/toast'
import { playAddToCartSound, playNotSoldSound } from '../alertSounds'
import { scannedLine } from '../grid/catalogueLine'
import { findByBarcode } from '../grid/findByBarcode'
import { mayBeVoucher } from '../held/voucherCode'
import { addLineToSale } from '../till/selling/changeLines'
import type { Till } from '../till/till'

/** The order panel's scan field: what is scanned there goes onto the order without a question. */
export async function addByBarcode(till: Till, text: string): Promise<void> {
  const code = text.trim()
  if (!code) return
  const { catalogue, session } = till.read().place
  const place = { tenantId: session?.customer_id, branchId: session?.branch_id }
  const match = await findByBarcode(catalogue, place, code)
  if (!match) {
    if (mayBeVoucher(code) && (await (await import('../held/loadVoucher')).loadVoucher(till, code))) return
    playNotSoldSound()
    // "Scanned" beside it would sound as if all were well.
    notify.dismiss('scanned')
    showProblem(`Product not found for barcode: ${code}`)
    return
  }
  clearProblem()
  if (till.cart.refusesChange()) return
  const line = scannedLine(match)
  if (!(await addLineToSale(till, line))) return
  playAddToCartSound()
  // One message for a whole basket: a pile of them would cover what is sold.
  notify.success(`Added: ${line.name}`, { id: 'scanned' })
}
