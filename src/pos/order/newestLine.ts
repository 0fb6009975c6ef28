import type { CartLine } from '@/sale/cart/cartLine'

/** Where the line stands that was added last, or of which there are more than before; -1 for none. */
export function newestLine(before: readonly CartLine[], cart: readonly CartLine[]): number {
  const quantities = new Map(before.map(({ key, quantity }) => [key, quantity]))
  return cart.findLastIndex(({ key, quantity }) => quantity > (quantities.get(key) ?? 0))
}
