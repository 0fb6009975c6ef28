import { roundCents } from '@/shared/money'
import type { CartLine, LineRefund } from './cart/cartLine'

/*
 * A cart with goods that came back may come to less than nothing. What the refunded sales were paid with in a web shop, by
 * account, wallet or voucher goes back there first, as much as is given back at all; only the rest is handed over.
 */

type Credits = Required<LineRefund['credits']>

export interface PaidBack extends Credits {
  /** In cash, or on the card that was used. */
  rest: number
}

/** In the order in which the backend goes through them. */
function refundsOn(lines: readonly Pick<CartLine, 'refund'>[]): LineRefund[] {
  const refunds = new Map(lines.flatMap(({ refund }) => (refund ? [[refund.id, refund] as const] : [])))
  return [...refunds.values()].sort((one, other) => (one.id < other.id ? -1 : 1))
}

/** Where an amount that the customer gets goes. */
export function paidBack(lines: readonly Pick<CartLine, 'refund'>[], amount: number): PaidBack {
  const refunds = refundsOn(lines)
  const back: PaidBack = { paid_online: 0, account: 0, wallet: 0, voucher: 0, rest: amount }
  for (const method of ['paid_online', 'account', 'wallet', 'voucher'] as const) {
    const promised = refunds.reduce((sum, { credits }) => sum + (credits[method] ?? 0), 0)
    back[method] = roundCents(Math.min(promised, back.rest))
    back.rest = roundCents(back.rest - back[method])
  }
  return back
}

/** The vouchers that are to be printed once such a sale is paid. Each is worth its money as soon as the sale arrives. */
export function vouchersPaidBack(lines: readonly Pick<CartLine, 'refund'>[], amount: number) {
  let left = paidBack(lines, amount).voucher
  return refundsOn(lines).flatMap(({ credits, voucherCode }) => {
    const given = roundCents(Math.min(credits.voucher, left))
    left = roundCents(left - given)
    return voucherCode && given > 0 ? [{ code: voucherCode, amount: given }] : []
  })
}
