import { splitInto } from '@/sale/splitSale'
import { paidInWebShop } from '@/sale/tender'
import { counted } from '@/shared/counted'
import { notify } from '@/ui/layers/toast'
import { requestPayment } from '../completion/requestPayment'
import type { TrackingModes } from '../lines/trackedLines'
import type { Till } from '../till/till'

/**
 * The order panel's "Split": divides what is due between several people, and asks each for his part. What has been
 * charged, or paid in part, can't be divided anew.
 */
export async function requestSplit(till: Till, modes?: TrackingModes): Promise<void> {
  if (till.cart.refusesChange()) return
  if (paidInWebShop(till.cart.readCart().lines) > 0) {
    notify.error('A part of this sale was paid in the web shop, so it can only be paid as a whole.')
    return
  }
  const amounts = await till.ask('splitBill')
  if (!amounts || till.cart.refusesChange()) return
  notify.success(`Bill split into ${counted(amounts.length, 'part')}`)
  till.change('sale', { split: amounts.length > 1 ? splitInto(amounts) : null })
  requestPayment(till, modes)
}
