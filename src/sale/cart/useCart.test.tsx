/*
 * Mounts the cart hook in a rendered component and works it as a till would, reading what comes of
 * it from `result.current`. Changes to the cart run inside `act`, so that React has drawn again
 * before the next expectation reads. Each test opens a cart of its own.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import type { NewCartLine } from './cartLine'
import type { ActivePriceLevel } from './priceLevel'
import { useCart } from './useCart'

const bun: NewCartLine = { productId: 'bun', name: 'Bun', price: 25 }
const staff: ActivePriceLevel = { id: 's', name: 'Staff', default_discount_percent: 10, prices: {} }

const openCart = () =>
  renderHook(({ priceLevel }) => useCart({ priceLevel }), {
    initialProps: { priceLevel: null as ActivePriceLevel | null },
  })

it('counts two scans that come at once, and prices the cart again when the level changes', () => {
  const { result, rerender } = openCart()
  act(() => {
    result.current.addToCart(bun)
    result.current.addToCart(bun)
  })
  expect(result.current.totals).toMatchObject({ itemCount: 2, total: 50 })
  rerender({ priceLevel: staff })
  act(() => result.current.addToCart({ ...bun, specialNote: 'Warm' }))
  // Three buns at 25 make 75, and a tenth off leaves 67.5: the two scanned before the level came
  // are priced by it too.
  expect(result.current.totals.total).toBe(67.5)
  rerender({ priceLevel: null })
  expect(result.current.totals.total).toBe(75)
})

it('pays the same cart under one sale id, and a changed one under another', () => {
  const { result } = openCart()
  act(() => result.current.addToCart(bun))
  let first = ''
  act(() => {
    first = result.current.startPayment()
  })
  expect(first).toMatch(/^pos_\d{13}_[0-9a-z]{8}$/)
  expect(result.current.startPayment()).toBe(first)

  // Charged goods can't be swapped for others; the charge would then pay for what it wasn't asked for.
  act(() => result.current.setCharged('wallet'))
  act(() => result.current.addToCart(bun))
  expect(result.current.totals.itemCount).toBe(1)

  // Lifting the hold lets goods in again; the bun added next makes it another cart, which may not
  // be paid under the first id.
  act(() => result.current.setCharged(null))
  act(() => result.current.addToCart(bun))
  expect(result.current.startPayment()).not.toBe(first)
})
