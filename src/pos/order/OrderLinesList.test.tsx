import { act, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { expect, it, vi } from 'vitest'
import { setQuantity } from '@/sale/cart/cart'
import type { CartLine } from '@/sale/cart/cartLine'
import { receiptItems } from '@/sale/receiptData'
import { OrderLinesList } from './OrderLinesList'

Element.prototype.scrollIntoView = vi.fn()

const line = (name: string, more: Partial<CartLine> = {}): CartLine => ({
  key: name,
  productId: name,
  name,
  price: 10,
  basePrice: 10,
  quantity: 1,
  ...more,
})

const retype = vi.fn()

function Order({ lines }: { lines: CartLine[] }) {
  const [cart, setCart] = useState(lines)
  return (
    <OrderLinesList
      cart={cart}
      onUpdateQuantity={(index, quantity) => setCart((before) => setQuantity(before, index, quantity))}
      onRemove={(index) => setCart((before) => before.toSpliced(index, 1))}
      onRetypeQuantity={retype}
      onUnlock={() => {}}
    />
  )
}

const press = (name: string) => act(() => screen.getByRole('button', { name }).click())

it('spares the line that slips under a finger still tapping the one above away', () => {
  const now = vi.spyOn(performance, 'now').mockReturnValue(1000)
  render(<Order lines={[line('Cola', { quantity: 2 }), line('Wine')]} />)
  press('One less: Cola')
  press('One less: Cola')
  expect(screen.queryByText('Cola')).toBeNull()
  now.mockReturnValue(1200)
  press('One less: Wine')
  expect(screen.getByText('Wine')).toBeVisible()
  now.mockReturnValue(2000)
  press('One less: Wine')
  expect(screen.getByText('No items in order')).toBeVisible()
})

it('keeps a paid online line and refunded goods as they are', () => {
  render(
    <Order
      lines={[
        line('Pizza', { sourceLock: 'woocommerce' }),
        line('Shirt', { price: -25, quantity: 2, refundRef: 'INV-1 → RF-9' }),
      ]}
    />,
  )
  for (const action of ['One less', 'One more', 'Remove']) {
    for (const name of ['Pizza', 'Shirt']) {
      expect(screen.getByRole('button', { name: `${action}: ${name}` })).toBeDisabled()
    }
  }
  expect(screen.getByText('−R50.00')).toBeVisible()
})

it('names a scanned pack as one on the order and on the receipt, and a chosen unit once', () => {
  const lines = [
    line('Cola', { stockMultiplier: 6 }),
    line('Water (Case)', { stockMultiplier: 24, unitName: 'Case' }),
    line('Cola (Cherry)', { stockMultiplier: 6, variantName: 'Cherry' }),
  ]
  render(<Order lines={lines} />)
  expect(screen.getAllByText('Pack of 6')).toHaveLength(2)
  expect(screen.queryByText('Pack of 24')).toBeNull()
  expect(receiptItems(lines).map(({ variant }) => variant)).toEqual(['Pack of 6', undefined, 'Pack of 6'])
})

it('has what was weighed typed again, by the kilogram or as a quote had it', () => {
  const mince = line('Mince', { quantity: 0.75, typedUnit: 'kg', price: 139.99 })
  render(<Order lines={[mince, line('Ribbon', { quantity: 1.5 }), line('Cola')]} />)
  expect(screen.getByText(/^R139.99\/kg/)).toBeVisible()
  expect(screen.getAllByRole('button', { name: /^One more/ })).toHaveLength(1)
  press('Quantity 1.5: Ribbon')
  press('Quantity 0.750 kg: Mince')
  expect(retype).toHaveBeenLastCalledWith(mince)
})
