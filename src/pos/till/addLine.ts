import { addToTillCart } from '../cart/addToTillCart'
import type { NewCartLine } from '../cart/cartLine'
import type { Till } from './till'

/** Every way of adding goods to the sale: tiles, scans, dialogs, loaded documents. */
export function addLineToSale(till: Till, line: NewCartLine): void {
  const { session, businessName, logoUrl, stockEnforcement } = till.read().place
  addToTillCart(
    {
      cart: till.cart,
      terminalId: session?.terminal_id ?? null,
      branchId: session?.branch_id ?? null,
      businessName,
      logoUrl,
      stockEnforcement,
    },
    line,
  )
}
