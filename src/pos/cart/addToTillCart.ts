import { roundCents } from '@/shared/money'
import type { CartLine, NewCartLine } from './cartLine'
import type { CartStore } from './cartStore'
import { lineAmount } from './totals'

/** What the customer sees on his own screen while the cashier rings up. */
export interface CartSnapshotMessage {
  type: 'snapshot'
  terminalId: string
  businessName: string
  logoUrl: string | null
  cart: Pick<CartLine, 'name' | 'quantity' | 'price' | 'variantName'>[]
  subtotal: number
  taxAmount: number
  discountAmount: number
  total: number
}

export interface TillCart {
  cart: Pick<CartStore, 'addToCart' | 'readCart' | 'setCart'>
  terminalId: string | null
  businessName: string
  logoUrl: string | null
  customerDisplay?: {
    isPresent: (terminalId: string) => boolean
    send: (message: CartSnapshotMessage) => void
  }
}

/** Every way of adding to the till's cart: tiles, scans, returns, loaded quotes. */
export function addToTillCart(till: TillCart, line: NewCartLine): void {
  const { cart, terminalId, customerDisplay } = till
  cart.addToCart(line)
  if (terminalId && customerDisplay?.isPresent(terminalId)) {
    // The customer's eyes are on his screen when the scanner beeps: it doesn't wait for the till to draw itself.
    queueMicrotask(() => customerDisplay.send(snapshotMessage(till, terminalId)))
  }
}

function snapshotMessage({ cart, businessName, logoUrl }: TillCart, terminalId: string): CartSnapshotMessage {
  const { lines, discountAmount } = cart.readCart()
  const subtotal = roundCents(lines.reduce((sum, line) => sum + lineAmount(line), 0))
  return {
    type: 'snapshot',
    terminalId,
    businessName,
    logoUrl,
    cart: lines.map(({ name, quantity, price, variantName }) => ({ name, quantity, price, variantName })),
    subtotal,
    taxAmount: 0,
    discountAmount,
    total: roundCents(subtotal - discountAmount),
  }
}
