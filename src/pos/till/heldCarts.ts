import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { isOfSameCart } from '../cart/cart'

/*
 * Browsers write local storage down up to a minute late, so a power cut can bring back a cart that was held since. By then
 * another till may have billed it, and without a line nobody could say so. The device's own database remembers.
 */

/** More than anybody holds within that minute. */
const REMEMBERED = 50

interface HeldCarts {
  id: 'held_carts'
  kind: 'held_carts'
  /** What they would have been sold under, the latest first. */
  clientSaleIds: string[]
}

/** Before the order can leave the device: until then it is found in the list there. */
export async function noteHeldCart(clientSaleId: string): Promise<void> {
  const add = (known?: HeldCarts): HeldCarts => ({
    id: 'held_carts',
    kind: 'held_carts',
    clientSaleIds: [clientSaleId, ...(known?.clientSaleIds ?? [])].slice(0, REMEMBERED),
  })
  await offlineStorage
    .update(STORES.TILL_NOTES, ['held_carts'], add)
    .catch((error) => console.warn('[POS] held cart not noted:', error))
}

export async function wasHeld(clientSaleId: string): Promise<boolean> {
  const known = await offlineStorage.get<HeldCarts>(STORES.TILL_NOTES, 'held_carts')
  return known?.clientSaleIds.some((id) => isOfSameCart(id, clientSaleId)) ?? false
}
