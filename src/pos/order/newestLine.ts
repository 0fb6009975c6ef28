import type { CartLine } from '../cart/cartLine'

/** The line that was added last, or of which there are more than before. */
export function newestLine(before: readonly CartLine[], cart: readonly CartLine[]): CartLine | undefined {
  const quantities = new Map(before.map(({ key, quantity }) => [key, quantity]))
  return cart.findLast(({ key, quantity }) => quantity > (quantities.get(key) ?? 0))
}
