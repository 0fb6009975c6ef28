import { APP_VERSION, MIN_EDGE_REFUND_VERSION, supportsEdgeRefund } from '@/core/appVersion'
import { askAtTill } from '@/device/terminalProxy'
import { paidBack } from '@/sale/payingBack'
import { failureText } from '@/shared/failures/failures'
import { newId } from '@/shared/ids'
import { money } from '@/shared/officeText'
import { notify } from '@/ui/layers/toast'
import { requestPayment } from '../completion/requestPayment'
import type { Till } from '../till/till'
import { type Allowance, allowAtTill, wordOf } from '../till/tillRights'
import { printVoucher } from '../vouchers/printVoucher'
import { askForRefund, type RefundRequest } from './askForRefund'
import { type Refund, refundLines, takeIntoCart } from './refundCart'
import { isWithoutLines, type Picks, type RefundableSale } from './refundChoice'
import { whereRefundIs } from './whereRefundIs'

export const REFUNDS_NEED_A_LINE =
  'Refunds need an internet connection — they affect the ledger and stock and must be validated by the server.'

export type RefundTender = RefundRequest['tender']

export const TENDERS: Record<RefundTender, string> = { cash: 'Cash', card: 'Card', voucher: 'Voucher' }

/** What the cashier has chosen, under the id that it keeps until it is settled. */
export type ChosenRefund = RefundRequest

/** "unanswered" may have been made all the same: only the same request again can tell. */
export type RefundOutcome = 'done' | 'refused' | 'unanswered'

const askForLeave = (till: Till): Promise<Allowance | null> =>
  allowAtTill(till, 'return_item', {
    description: "You don't have refund permission. Enter a manager's PIN to authorize.",
    action: 'Verify & Refund',
    onlineOnly: true,
  })

interface Chosen {
  picks: Picks
  stockUnitIds: string[]
  reason: string
  tender: RefundTender
}

/** Null when nobody allows it, or the till can't take it now. */
export async function chooseRefund(
  till: Till,
  sale: RefundableSale,
  { picks, ...chosen }: Chosen,
): Promise<ChosenRefund | null> {
  if (!navigator.onLine) {
    notify.error('Offline', {
      description: REFUNDS_NEED_A_LINE,
    })
    return null
  }
  if (!supportsEdgeRefund(APP_VERSION)) {
    notify.error('Terminal update required', {
      description: `This terminal is on v${APP_VERSION} — refunds require v${MIN_EDGE_REFUND_VERSION} or newer. Update the terminal and try again.`,
    })
    return null
  }
  // What the cart can't take would wait on its sale, and the customer at the till.
  if (chosen.tender !== 'voucher' && till.cart.refusesChange()) return null
  const allowance = await askForLeave(till)
  if (!allowance) return null
  return {
    ...chosen,
    refundId: newId(),
    originalSaleId: sale.sale.id,
    fullSaleRefund: isWithoutLines(sale),
    lines: Object.entries(picks).map(([saleItemId, quantity]) => ({ saleItemId, quantity })),
    approval: wordOf(allowance).approval,
  }
}

/** Asked again for the same choice, it stays one refund. */
export async function giveRefund(till: Till, chosen: ChosenRefund): Promise<RefundOutcome> {
  const answer = await askForRefund(till, chosen)
  if (answer.ok) {
    await handOver(till, answer)
    return 'done'
  }
  console.warn('[refund-flow] not made:', answer.code, answer.error)
  if (answer.unanswered) return 'unanswered'
  if (answer.isStranger) {
    notify.error('Terminal not linked for refunds', {
      description:
        "The server doesn't know this device as the terminal any more. Log out, sign in to the terminal again, then try the refund again.",
    })
  } else {
    notify.error(`Refund failed: ${answer.error}`)
  }
  return 'refused'
}

/** A refund that was never paid out, or whose voucher is to be printed again. False when it stays as it is. */
export async function resumeRefund(till: Till, refundId: string): Promise<boolean> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) return false
  try {
    const place = await whereRefundIs(till, refundId)
    if (place) {
      notify.error(place)
      return false
    }
    const allowance = await askForLeave(till)
    if (!allowance) return false
    const fields = { refundId, allowed: wordOf(allowance) }
    await handOver(till, await askAtTill('resume_refund', branchId, fields))
    return true
  } catch (error) {
    notify.error(failureText(error))
    return false
  }
}

type RefundToHandOver = Refund & {
  totalAmount: number
  tender: RefundTender
  customerName: string | null
  paidSaleId: string | null
}

/** A voucher is printed. All else becomes a part of the cart, which pays it out, or other goods for it. */
async function handOver(till: Till, refund: RefundToHandOver): Promise<void> {
  const { refundNumber, totalAmount, tender, voucher, customerName, paidSaleId } = refund
  if (paidSaleId) {
    if (!voucher || voucher.left <= 0) {
      notify.success('Refund Processed', {
        description: `${refundNumber} — ${money(totalAmount)} went back to where the sale was paid from.`,
      })
      return
    }
    const { code, left: amount, expiresAt } = voucher
    const tell = (what: string) =>
      notify.success('Voucher Refund Processed', {
        id: code,
        description: `${code} — ${money(amount)} ${what} for next use`,
      })
    tell('voucher')
    const isPrinted = await printVoucher(till.read().place, {
      kind: 'refund',
      code,
      amount,
      customerName,
      expiresAt: expiresAt ? new Date(expiresAt) : null,
    })
    if (isPrinted) tell('voucher printed')
    return
  }
  const isAlone = till.cart.readCart().lines.length === 0
  if (!takeIntoCart(till, refund)) return
  // Not the chosen tender, where the sale was paid by account or wallet: nobody should reach into the drawer for that.
  const { rest } = paidBack(refundLines(refund), totalAmount)
  const via = rest > 0 ? ` via ${TENDERS[tender]}` : ''
  notify.success('Refund Added to Till', {
    description: `${refundNumber} — ${money(totalAmount)} credit${via}. Customer can swap or complete.`,
  })
  // Most people want their money. Who wants other goods for it closes the payment and goes on with the order.
  if (isAlone) requestPayment(till)
}
