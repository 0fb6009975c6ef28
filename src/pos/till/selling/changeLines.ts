import type { CartLine, NewCartLine } from '@/sale/cart/cartLine'
import { priceUnder } from '@/sale/cart/priceLevel'
import { addQuantities } from '@/sale/cart/typedQuantity'
import { notify } from '@/ui/layers/toast'
import { playAddToCartSound } from '../../alertSounds'
import type { Till } from '../till'
import { keepToStock } from './keepToStock'

/**
 * Every way of adding goods to the sale: tiles, scans, dialogs, loaded documents. Weighed goods that come without their
 * quantity wait for the cashier to type it; false when he doesn't.
 */
export async function addLineToSale(till: Till, line: NewCartLine): Promise<boolean> {
  if (!line.typedUnit || line.quantity) {
    addToCart(till, line)
    return true
  }
  if (till.cart.refusesChange()) return false
  const asked = { ...line, key: '', quantity: 1, basePrice: line.basePrice ?? line.price }
  const price = priceUnder(till.read().sale.priceLevel, asked)
  const quantity = await till.ask('quantity', { name: line.name, price, unit: line.typedUnit })
  if (!quantity) return false
  addToCart(till, { ...line, quantity })
  playAddToCartSound()
  return true
}

/** What was weighed is weighed again: there is no "one more" of it. */
export async function retypeQuantity(till: Till, { key }: Pick<CartLine, 'key'>): Promise<void> {
  const indexNow = () => till.cart.readCart().lines.findIndex((line) => line.key === key)
  const line = till.cart.readCart().lines[indexNow()]
  if (!line || till.cart.refusesChange()) return
  const { name, price, typedUnit: unit, quantity: typed } = line
  const quantity = await till.ask('quantity', { name, price, unit, typed })
  if (quantity && indexNow() >= 0) changeQuantity(till, indexNow(), quantity)
}

function addToCart(till: Till, line: NewCartLine): void {
  till.cart.addToCart(line)
  keepToStock(till, line)
}

/** What stands on the order already, more of it or less, or none. */
export function changeQuantity(till: Till, index: number, quantity: number): void {
  const line = till.cart.readCart().lines[index]
  till.cart.updateQuantity(index, quantity)
  if (!line || till.cart.readCart().lines.includes(line)) return
  const more = addQuantities(quantity, -line.quantity)
  if (more > 0) keepToStock(till, { ...line, quantity: more })
  else if (quantity < (line.sentQuantity ?? 0)) warnOfCooking(line)
}

/** Nobody takes a dish off a slip or the fire again but the people there. */
function warnOfCooking({ key, name }: CartLine): void {
  notify.warning(`The kitchen has ${name} already`, {
    id: `cooking-${key}`,
    description: 'It is off the bill: tell them not to make it.',
  })
}
