import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import type { CartState } from './cart'
import type { CartLine } from './cartLine'
import { type CartStore, createCartStore } from './cartStore'
import type { ActivePriceLevel } from './priceLevel'
import { type SaleTotals, saleTotals } from './totals'

export interface CartOptions {
  /** In per cent, for standard-rated goods. */
  vatRate?: number
  priceLevel?: ActivePriceLevel | null
}

export interface Cart extends CartStore, Omit<CartState, 'lines' | 'clientSaleId'> {
  cart: CartLine[]
  totals: SaleTotals
}

/** A cart of the calling screen's own. */
export function useCart({ vatRate, priceLevel = null }: CartOptions = {}): Cart {
  const [store] = useState(createCartStore)
  useEffect(() => store.setPriceLevel(priceLevel), [store, priceLevel])
  return useCartIn(store, vatRate)
}

/** Pay gives the cart an id that nobody sees: drawing the till for it would only delay the sale. */
function useCartField<Field extends keyof CartState>(store: CartStore, field: Field): CartState[Field] {
  return useSyncExternalStore(store.subscribe, () => store.readCart()[field])
}

/** The cart of a store that others add to as well. */
export function useCartIn(store: CartStore, vatRate = 15): Cart {
  const cart = useCartField(store, 'lines')
  const tipAmount = useCartField(store, 'tipAmount')
  const loyaltyDiscount = useCartField(store, 'loyaltyDiscount')
  const discountAmount = useCartField(store, 'discountAmount')
  const discountReason = useCartField(store, 'discountReason')
  const isCharged = useCartField(store, 'isCharged')
  const totals = useMemo(
    () => saleTotals(cart, { tipAmount, loyaltyDiscount, discountAmount }, vatRate),
    [cart, tipAmount, loyaltyDiscount, discountAmount, vatRate],
  )
  return {
    ...store,
    cart,
    tipAmount,
    loyaltyDiscount,
    discountAmount,
    discountReason,
    isCharged,
    totals,
  }
}
