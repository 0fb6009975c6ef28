import { useCallback, useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { newId } from '@/shared/ids'
import { notify } from '@/ui/toast'
import {
  addLine,
  type CartState,
  changeCart,
  EMPTY_CART,
  newClientSaleId,
  repriceLines,
  setQuantity,
} from './cart'
import { type CartLine, isRefundLine, type NewCartLine } from './cartLine'
import type { ActivePriceLevel } from './priceLevel'
import { type SaleTotals, saleTotals } from './totals'

/** Outside React's state, so that two scans within one tick, and a reply that comes late, see the cart as it is. */
function createCart() {
  let state = EMPTY_CART
  const listeners = new Set<() => void>()
  return {
    get: () => state,
    set(next: CartState) {
      if (next === state) return
      state = next
      for (const listener of listeners) listener()
    },
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
}

type CartChange = Parameters<typeof changeCart>[1]

export interface CartOptions {
  /** In per cent, for standard-rated goods. */
  vatRate?: number
  priceLevel?: ActivePriceLevel | null
}

export interface Cart {
  cart: CartLine[]
  setCart: (next: CartLine[] | ((cart: CartLine[]) => CartLine[])) => void
  addToCart: (line: NewCartLine) => void
  updateQuantity: (index: number, quantity: number) => void
  removeFromCart: (index: number) => void
  clearCart: () => void
  tipAmount: number
  setTipAmount: (amount: number) => void
  loyaltyDiscount: number
  setLoyaltyDiscount: (amount: number) => void
  discountAmount: number
  discountReason: string | null
  setDiscountAmount: (amount: number, reason?: string) => void
  totals: SaleTotals
  /** The cart as it is now, for callbacks that outlive a render. */
  readCart: () => CartState
  /** The client sale id for a press of Pay: the same again while the cart is the same. */
  startPayment: () => string
  /** Set before an account or wallet is charged; cleared only when the charge was refused. */
  isCharged: boolean
  setCharged: (isCharged: boolean) => void
  /** Puts a sale that failed back, under the id that it was tried with. */
  restoreCart: (state: CartState) => void
}

export function useCart({ vatRate = 15, priceLevel = null }: CartOptions = {}): Cart {
  const [store] = useState(createCart)
  const state = useSyncExternalStore(store.subscribe, store.get)

  const change = useCallback(
    (changes: CartChange) => {
      if (store.get().isCharged) {
        notify.error('This sale has been charged. Press Pay again to finish it; it can no longer be changed.')
      } else store.set(changeCart(store.get(), changes))
    },
    [store],
  )

  useEffect(() => {
    store.set(changeCart(store.get(), { lines: repriceLines(store.get().lines, priceLevel) }))
  }, [store, priceLevel])

  const actions = useMemo(() => {
    const changeQuantity = (index: number, quantity: number) => {
      const { lines } = store.get()
      const line = lines[index]
      if (line?.maxQuantity && quantity > line.maxQuantity && isRefundLine(line)) {
        notify.error(`Refund capped at ${line.maxQuantity} (original invoice quantity)`)
      }
      change({ lines: setQuantity(lines, index, quantity) })
    }
    return {
      setCart: (next: CartLine[] | ((cart: CartLine[]) => CartLine[])) =>
        change({ lines: typeof next === 'function' ? next(store.get().lines) : next }),
      updateQuantity: changeQuantity,
      removeFromCart: (index: number) => changeQuantity(index, 0),
      clearCart: () => store.set(EMPTY_CART),
      setTipAmount: (tipAmount: number) => change({ tipAmount }),
      setLoyaltyDiscount: (loyaltyDiscount: number) => change({ loyaltyDiscount }),
      setDiscountAmount: (discountAmount: number, reason?: string) =>
        change({ discountAmount, discountReason: reason ?? null }),
      readCart: store.get,
      startPayment() {
        const clientSaleId = store.get().clientSaleId ?? newClientSaleId()
        store.set({ ...store.get(), clientSaleId })
        return clientSaleId
      },
      setCharged: (isCharged: boolean) => store.set({ ...store.get(), isCharged }),
      restoreCart: store.set,
    }
  }, [store, change])

  const addToCart = useCallback(
    (line: NewCartLine) =>
      change({ lines: addLine(store.get().lines, { ...line, key: newId() }, priceLevel) }),
    [store, change, priceLevel],
  )

  const { lines: cart, tipAmount, loyaltyDiscount, discountAmount, discountReason, isCharged } = state
  const totals = useMemo(
    () => saleTotals(cart, { tipAmount, loyaltyDiscount, discountAmount }, vatRate),
    [cart, tipAmount, loyaltyDiscount, discountAmount, vatRate],
  )
  return {
    ...actions,
    addToCart,
    cart,
    tipAmount,
    loyaltyDiscount,
    discountAmount,
    discountReason,
    isCharged,
    totals,
  }
}
