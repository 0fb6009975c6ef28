import { newId } from '@/shared/ids'
import { notify } from '@/ui/layers/toast'
import {
  type AppliedVoucher,
  addLine,
  type CartState,
  CHARGE_MESSAGE,
  changeCart,
  EMPTY_CART,
  newClientSaleId,
  repriceLines,
  setQuantity,
} from './cart'
import { type CartLine, isRefundLine, type NewCartLine } from './cartLine'
import type { ActivePriceLevel } from './priceLevel'

/** For whoever wants to take goods out again that came back. */
export const REFUND_STAYS =
  'These goods were refunded, and the customer has to get the money. If that was a mistake, ring the same goods up again.'

type CartChange = Parameters<typeof changeCart>[1]

const CHARGED =
  'This sale has been charged. Press Cash or Card again to finish it; it can no longer be changed.'

const REFUSALS: Record<NonNullable<CartState['chargedTender']>, string> = {
  account: CHARGED,
  wallet: CHARGED,
  voucher: 'A voucher is on this sale. Pay the rest, or take the voucher off to change it.',
  bill: 'A part of this sale has been paid. Press Cash or Card again to finish it; it can no longer be changed.',
}

/** Outside React's state, so that two scans within one tick, and a reply that comes late, see the cart as it is. */
export function createCartStore() {
  let state = EMPTY_CART
  let level: ActivePriceLevel | null = null
  const listeners = new Set<() => void>()

  const readCart = () => state
  function set(next: CartState) {
    if (next === state) return
    state = next
    for (const listener of listeners) listener()
  }
  function refusesChange(): boolean {
    if (!state.chargedTender) return false
    notify.error(REFUSALS[state.chargedTender], { id: CHARGE_MESSAGE })
    return true
  }
  function refusesDiscard(): boolean {
    if (refusesChange()) return true
    if (!state.lines.some(isRefundLine)) return false
    notify.error(REFUND_STAYS)
    return true
  }
  function change(changes: CartChange) {
    if (!refusesChange()) set(changeCart(state, changes))
  }
  function updateQuantity(index: number, quantity: number) {
    const line = state.lines[index]
    if (line && isRefundLine(line)) notify.error(REFUND_STAYS)
    else change({ lines: setQuantity(state.lines, index, quantity) })
  }

  return {
    /** The cart as it is now, for callbacks that outlive a render. */
    readCart,
    /** What was charged must be paid out as a sale: the customer's money has moved. Tells the cashier so. */
    refusesChange,
    /** The same for throwing the cart away. What was refunded has to be paid out. Holding it is no harm. */
    refusesDiscard,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    /** Prices what is in the cart anew, and what comes into it from now on. */
    setPriceLevel(next: ActivePriceLevel | null) {
      level = next
      set(changeCart(state, { lines: repriceLines(state.lines, level) }))
    },
    addToCart: (line: NewCartLine) =>
      change({ lines: addLine(state.lines, { ...line, key: newId() }, level) }),
    setCart: (next: CartLine[] | ((cart: CartLine[]) => CartLine[])) =>
      change({ lines: typeof next === 'function' ? next(state.lines) : next }),
    updateQuantity,
    removeFromCart: (index: number) => updateQuantity(index, 0),
    clearCart: () => set(EMPTY_CART),
    setTipAmount: (tipAmount: number) => change({ tipAmount }),
    setLoyaltyDiscount: (loyaltyDiscount: number) => change({ loyaltyDiscount }),
    setDiscountAmount: (discountAmount: number, reason?: string) =>
      change({ discountAmount, discountReason: reason ?? null }),
    /** The client sale id for a press of Pay: the same again while the cart is the same. */
    startPayment() {
      const clientSaleId = state.clientSaleId ?? newClientSaleId()
      set({ ...state, clientSaleId })
      return clientSaleId
    },
    /** Set before an account or wallet is charged; cleared only when the charge was refused. */
    setCharged: (chargedTender: CartState['chargedTender']) =>
      set({ ...state, chargedTender: chargedTender ?? (state.voucher && 'voucher') }),
    /** Set before a voucher is asked to pay; null once it was refused or has its money back. */
    setVoucher: (voucher: AppliedVoucher | null) =>
      set({
        ...state,
        voucher,
        chargedTender:
          state.chargedTender && state.chargedTender !== 'voucher'
            ? state.chargedTender
            : voucher && 'voucher',
      }),
    /** Puts a sale that failed back, under the id that it was tried with. */
    restoreCart: set,
  }
}

export type CartStore = ReturnType<typeof createCartStore>
