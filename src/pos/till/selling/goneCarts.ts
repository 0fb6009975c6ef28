import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { isOfSameCart } from '@/sale/cart/cart'

/*
 * Browsers write local storage down up to a minute late, so a power cut can bring back a cart whose goods have been held,
 * saved to their table, sent or discarded since. By then they may be billed, here or at another till, and without a line
 * nobody could say so. All ids of one cart end alike, and what is taken back becomes another cart: so the device's own
 * database remembers whose goods have gone. Of those that were paid, the sale itself tells.
 */

/** More than anybody puts away within that minute. */
const REMEMBERED = 50

interface GoneCarts {
  id: 'gone_carts'
  kind: 'gone_carts'
  /** What they would have been sold under, the latest first. */
  clientSaleIds: string[]
}

/** Before an order can leave the device: until then it is found in the list there. */
export async function noteGoneCart(clientSaleId: string | null | undefined): Promise<void> {
  if (!clientSaleId) return
  const add = (known?: GoneCarts): GoneCarts | undefined =>
    known?.clientSaleIds.some((id) => isOfSameCart(id, clientSaleId))
      ? undefined
      : {
          id: 'gone_carts',
          kind: 'gone_carts',
          clientSaleIds: [clientSaleId, ...(known?.clientSaleIds ?? [])].slice(0, REMEMBERED),
        }
  await offlineStorage
    .update(STORES.TILL_NOTES, ['gone_carts'], add)
    .catch((error) => console.warn('[POS] cart that has gone not noted:', error))
}

export async function hasGone(clientSaleId: string): Promise<boolean> {
  const known = await offlineStorage.get<GoneCarts>(STORES.TILL_NOTES, 'gone_carts')
  return known?.clientSaleIds.some((id) => isOfSameCart(id, clientSaleId)) ?? false
}
