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

const unheard = () => () => {}

/** Pay gives the cart an id that nobody sees: drawing the till for it would only delay the sale. */
function useCartField<Field extends keyof CartState>(
  store: CartStore,
  field: Field,
  follows: boolean,
): CartState[Field] {
  return useSyncExternalStore(follows ? store.subscribe : unheard, () => store.readCart()[field])
}

/** The cart of a store that others add to as well. Who doesn't follow it is drawn no more often for its sake. */
export function useCartIn(store: CartStore, vatRate = 15, follows = true): Cart {
  const cart = useCartField(store, 'lines', follows)
  const tipAmount = useCartField(store, 'tipAmount', follows)
  const loyaltyDiscount = useCartField(store, 'loyaltyDiscount', follows)
  const discountAmount = useCartField(store, 'discountAmount', follows)
  const discountReason = useCartField(store, 'discountReason', follows)
  const chargedTender = useCartField(store, 'chargedTender', follows)
  const voucher = useCartField(store, 'voucher', follows)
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
    chargedTender,
    voucher,
    totals,
  }
}
