/*
 * Checks how lines get onto the order and change there, on a fresh till for each test. Adding or
 * retyping goods sold by measure opens the quantity dialog and waits, and the tests play the
 * cashier by closing it with a number or with nothing. The last test follows the kitchen warning.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { notify } from '@/ui/layers/toast'
import { lineOf } from '../../grid/catalogueLine'
import { catalogueRow } from '../../grid/testRows'
import { addByBarcode } from '../../quick/addByBarcode'
import { testTill } from '../testTill'
import type { Till } from '../till'
import { addLineToSale, changeQuantity, retypeQuantity } from './changeLines'

vi.mock('../../alertSounds')

const mince = catalogueRow('Mince', 140, { product: { sold_unit: 'kg', barcode: '6001' } })
let till: Till
beforeEach(() => {
  till = testTill({ catalogue: [mince] })
})
const lines = () => till.cart.readCart().lines.map(({ name, quantity }) => [name, quantity])

it.each<[string, Parameters<typeof catalogueRow>[2], unknown]>([
  ['by the kilogram, as an import has it', { product: { sold_unit: 'Kg ' } }, 'kg'],
  ['by the litre', { product: { sold_unit: 'litre' } }, 'litre'],
  ['in parts', { product: { sold_unit: 'each', allow_decimal_qty: true } }, 'each'],
  ['by the piece', { product: { sold_unit: 'each' } }, undefined],
])('asks for the quantity of what is sold %s', (_, fields, unit) => {
  // Not awaited, because for measured goods the promise stays open until the dialog is answered.
  // The dialog's state is read straight after the call.
  void addLineToSale(till, lineOf(catalogueRow('Goods', 10, fields)))
  expect(till.read().dialogs.quantity?.input.unit).toBe(unit)
  expect(lines()).toHaveLength(unit ? 0 : 1)
})

it('puts weighed goods on the order with their weight, or not at all', async () => {
  till.change('sale', {
    priceLevel: { id: 's', name: 'Staff', default_discount_percent: 10, prices: {} },
  })
  const scanned = addByBarcode(till, '6001')
  // The staff level takes 10 percent off, so 140 becomes 126 and the dialog must already show the
  // lowered price.
  await vi.waitFor(() => expect(till.read().dialogs.quantity?.input.price).toBe(126))
  till.close('quantity', 0.75)
  await scanned
  const tapped = addLineToSale(till, lineOf(mince))
  // Closed without a number, the question counts as declined: the call gives false and no second
  // line appears.
  till.close('quantity')
  expect(await tapped).toBe(false)
  expect(lines()).toEqual([['Mince', 0.75]])
})

it('types a weight again on its own line, wherever that has moved', async () => {
  till.cart.addToCart({ productId: 'cola', name: 'Cola', price: 20 })
  till.cart.addToCart({ ...lineOf(mince), quantity: 0.75 })
  const asked = retypeQuantity(till, till.cart.readCart().lines[1]!)
  // Cola leaves while the question is open, so Mince moves from index 1 to 0. The new weight must
  // follow the line and not the index.
  till.cart.removeFromCart(0)
  till.close('quantity', 1.205)
  await asked
  expect(lines()).toEqual([['Mince', 1.205]])
  // Once a tender is charged, retyping must not even open the dialog.
  till.cart.setCharged('wallet')
  await retypeQuantity(till, till.cart.readCart().lines[0]!)
  expect(till.read().dialogs.quantity).toBeUndefined()
})

it('says when a dish is taken off that the kitchen is making', () => {
  const warn = vi.spyOn(notify, 'warning')
  till.cart.addToCart({ productId: 'pie', name: 'Pie', price: 60, quantity: 3 })
  till.cart.setCart(([pie]) => [{ ...pie!, sentQuantity: 2 }])
  // Going from 3 to 2 still covers the 2 already sent, so there is nothing to warn about.
  changeQuantity(till, 0, 2)
  expect(warn).not.toHaveBeenCalled()
  till.cart.setCharged('wallet')
  // The charged cart refuses this change, so the pie is still there for the same call to remove,
  // with one warning, after the charge is lifted.
  changeQuantity(till, 0, 0)
  expect(warn).not.toHaveBeenCalled()
  till.cart.setCharged(null)
  changeQuantity(till, 0, 0)
  expect(warn).toHaveBeenCalledOnce()
  expect(lines()).toEqual([])
})
