import { answerInTime } from '@/core/connectivity/patience'
import type { ProxyAnswer } from '@/device/proxyAnswers'
import type { ActionReply } from '@/device/terminalProxy'
import type { AppliedVoucher } from '@/sale/cart/cart'
import { amountLeft, paidInWebShop } from '@/sale/tender'
import { newId } from '@/shared/ids'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { TimeoutError } from '@/shared/withTimeout'
import { giveBackVoucherViaProxy, redeemRefundVoucherViaProxy } from '@/terminal/proxy/tillRequests'
import {
  forgetRedemption,
  queueVoucherRedemption,
  queueVoucherReturn,
  waitingRedemption,
} from '@/terminal/queue/offlineLoyalty'
import { notify } from '@/ui/layers/toast'
import { forgetPayment, notePayment } from '../completion/paymentUnderWay'
import { takeSnapshot } from '../completion/takeSnapshot'
import type { Till } from '../till/till'

/*
 * A voucher pays as soon as it is applied, before there is a sale. So the cart is held from then on, and stands on the
 * device with the redemption's id: after a lost answer or a power cut the voucher is asked again under it, or gets its
 * money back.
 */

type Redemption = ProxyAnswer<ActionReply<'redeem_refund_voucher'>>

interface VoucherToApply {
  id: string
  code: string
  balance: number
}

/**
 * Lets a voucher pay as much of the cart as it can. Without an answer it stays on the cart: the same call asks again.
 * What is left over comes back as `remainderVoucher`, whose slip is the customer's money.
 */
export async function applyVoucher(till: Till, { id, code, balance }: VoucherToApply): Promise<Redemption> {
  const known = till.cart.readCart().voucher
  if (!known || known.voucherId !== id) {
    if (till.cart.refusesChange()) return { ok: false, error: 'This sale can no longer be changed' }
    if (await waitingRedemption(code)) {
      return {
        ok: false,
        error: 'This voucher was taken without a line, and can be used again once that is sent.',
      }
    }
    const amount = Math.min(balance, amountLeft(till.readTotals(), paidInWebShop(till.cart.readCart().lines)))
    if (amount <= 0) return { ok: false, error: 'There is nothing to pay' }
    till.cart.startPayment()
    till.cart.setVoucher({
      redemptionId: newId(),
      voucherId: id,
      code,
      amount,
      left: roundCents(balance - amount),
      isAnswered: false,
      remainder: null,
    })
    await notePayment(till, 'voucher', takeSnapshot(till, amount)).catch((error) =>
      console.error('[POS] voucher not noted:', error),
    )
  }
  return redeem(till, till.cart.readCart().voucher!)
}

async function redeem(till: Till, voucher: AppliedVoucher): Promise<Redemption> {
  const snapshot = takeSnapshot(till, voucher.amount)
  const { branch_id: branchId } = snapshot.session
  const answer = await redeemRefundVoucherViaProxy({
    branchId,
    voucherId: voucher.voucherId,
    redemptionId: voucher.redemptionId,
    amountToApply: voucher.amount,
    redeemedBy: till.read().place.userId ?? snapshot.activeWaiter?.id,
    saleClientId: snapshot.clientSaleId,
    createRemainder: true,
  })
  // Taken off meanwhile, or left to the queue.
  if (till.cart.readCart().voucher !== voucher) return answer
  if (answer.ok) {
    const { remainderVoucher: rest } = answer
    const remainder = rest && {
      code: rest.voucher_code,
      amount: rest.original_amount,
      expiresAt: rest.expires_at,
    }
    till.cart.setVoucher({ ...voucher, isAnswered: true, remainder })
    await notePayment(till, 'voucher', takeSnapshot(till, voucher.amount)).catch(() => {})
    await forgetRedemption(voucher.code, voucher.redemptionId).catch(() => {})
  } else if (!answer.unanswered) {
    await release(till)
  }
  return answer
}

/** A customer waits, and whatever gets no answer is asked again by the queue. */
const soon = <Reply>(asking: Promise<ProxyAnswer<Reply>>): Promise<ProxyAnswer<Reply>> =>
  answerInTime(asking).catch((error) => {
    if (!(error instanceof TimeoutError)) throw error
    return { ok: false, error: error.message, unanswered: true }
  })

/** Before the sale is paid: whether the voucher has paid must be known by then, or wait with the sale. */
export function answeredVoucher(till: Till): Promise<void> | undefined {
  const { voucher } = till.cart.readCart()
  return voucher && !voucher.isAnswered ? settle(till, voucher) : undefined
}

async function settle(till: Till, voucher: AppliedVoucher): Promise<void> {
  const answer = await soon(redeem(till, voucher))
  if (answer.ok) return
  if (!answer.unanswered) throw new Error(answer.error)
  const { session, clientSaleId, activeWaiter } = takeSnapshot(till, voucher.amount)
  // An answer that comes now changes nothing any more: the customer keeps the voucher that he has.
  till.cart.setVoucher({ ...voucher, isAnswered: true })
  await queueVoucherRedemption({
    voucherCode: voucher.code,
    voucherId: voucher.voucherId,
    tenantId: session.customer_id ?? '',
    branchId: session.branch_id,
    discountAmount: voucher.amount,
    saleClientId: clientSaleId,
    redeemedBy: activeWaiter?.id,
    redemptionId: voucher.redemptionId,
  }).catch((error) => {
    till.cart.setVoucher(voucher)
    throw error
  })
  notify.warning('Voucher queued (offline)', {
    description: `${money(voucher.amount)} will be finalised when this terminal reconnects. If the voucher was already redeemed elsewhere, the redemption will be rejected on sync.`,
  })
}

/**
 * Takes the voucher off the sale and frees the cart. Its money is back with the answer, or as soon as there is a line again:
 * the customer pays in another way meanwhile. Refused once it has paid for a sale.
 */
export async function takeVoucherOff(till: Till): Promise<ProxyAnswer<object>> {
  const { voucher } = till.cart.readCart()
  const { session } = till.read().place
  if (!voucher || !session?.branch_id) return { ok: true }
  const { voucherId, redemptionId, code: voucherCode } = voucher
  const branchId = session.branch_id
  const answer = await soon(giveBackVoucherViaProxy({ branchId, voucherId, redemptionId }))
  if (!answer.ok && !answer.unanswered) return answer
  if (!answer.ok) {
    const tenantId = session.customer_id ?? ''
    await queueVoucherReturn({ voucherCode, voucherId, tenantId, branchId, redemptionId })
  }
  await forgetRedemption(voucherCode, redemptionId)
  await release(till)
  return { ok: true }
}

async function release(till: Till): Promise<void> {
  const snapshot = takeSnapshot(till)
  till.cart.setVoucher(null)
  if (!till.cart.readCart().chargedTender) await forgetPayment(snapshot).catch(() => {})
}
