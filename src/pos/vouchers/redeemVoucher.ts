import { CHARGE_MESSAGE } from '@/sale/cart/cart'
import { amountLeft, paidInWebShop } from '@/sale/tender'
import { money } from '@/shared/officeText'
import { lookupRefundVoucherViaProxy } from '@/terminal/proxy/tillRequests'
import { notify } from '@/ui/layers/toast'
import { openPayment } from '../completion/requestPayment'
import { submitPayment } from '../completion/submitPayment'
import type { Till } from '../till/till'
import { applyVoucher, takeVoucherOff } from './applyVoucher'

export interface FoundVoucher {
  id: string
  code: string
  balance: number
}

const NEEDS_LINE = 'Voucher balances can only be verified online. Reconnect and try again.'

/** Throws with what the cashier has to be told. */
export async function findVoucher(till: Till, typed: string): Promise<FoundVoucher> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId || !navigator.onLine) throw new Error(NEEDS_LINE)
  // The keyboard on the screen has no hyphen.
  const wanted = typed
    .trim()
    .toUpperCase()
    .replace(/^(VCH|EMP) ?(?=[0-9A-F]{12}$)/, '$1-')
  const answer = await lookupRefundVoucherViaProxy(branchId, wanted)
  if (!answer.ok) throw new Error(answer.unanswered ? NEEDS_LINE : answer.error)
  const { id, voucher_code: code, remaining_balance: balance } = answer.voucher
  return { id, code, balance }
}

/**
 * Lets the voucher pay, and goes on to what is left: to the next customer, or to the payment of the rest. Throws when the
 * voucher was refused.
 */
export async function payWithVoucher(till: Till, voucher: FoundVoucher): Promise<void> {
  const answer = await applyVoucher(till, voucher)
  if (!answer.ok && !answer.unanswered) throw new Error(answer.error)
  // Whoever has closed the dialog meanwhile doesn't mean to pay now.
  const isWaitedFor = till.read().dialogs.redeemVoucher !== undefined
  till.close('redeemVoucher')
  const { voucher: applied, lines } = till.cart.readCart()
  const left = amountLeft(till.readTotals(), (applied?.amount ?? 0) + paidInWebShop(lines))
  if (!answer.ok) {
    notify.warning('No answer for the voucher yet', {
      id: CHARGE_MESSAGE,
      description: 'It is on this sale, and pays once: finish the payment, or take the voucher off.',
    })
  } else {
    const { amountApplied, remainderVoucher: rest } = answer
    const newOne = rest ? ` — new voucher prints for ${money(rest.original_amount)}` : ''
    const next = left > 0 ? `. Remaining ${money(left)} — complete with cash or card` : ''
    notify.success('Voucher Applied', {
      description: `${money(amountApplied)} deducted from sale${newOne}${next}`,
    })
  }
  if (!isWaitedFor) return
  // Whoever refuses the sale has told the cashier, who finds it as it was.
  if (answer.ok && left === 0) await submitPayment(till, { paymentMethod: 'voucher' }).catch(() => {})
  else openPayment(till)
}

/** The payment dialog's "Take Voucher Off". */
export async function removeVoucher(till: Till): Promise<void> {
  const answer = await takeVoucherOff(till)
  if (answer.ok) notify.success('Voucher taken off: it is worth as much as before', { id: CHARGE_MESSAGE })
  else notify.error(`The voucher is still on this sale: ${answer.error}`, { id: CHARGE_MESSAGE })
}
