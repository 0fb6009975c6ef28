/*
 * Checks through the real toast store that messages of one sale replace or clear those of another.
 * The store and the latest sale id outlive each test, so both use ids of their own.
 */
import { expect, it } from 'vitest'
import { CHARGE_MESSAGE } from '@/sale/cart/cart'
import { notify } from '@/ui/layers/toast'
import { tellChange, tellSaleDone } from './tellChange'

/**
 * Joins all fields of a toast, so that a search finds title and description alike.
 */
const shown = () => notify.getToasts().map((message) => Object.values({ ...message }).join(' '))

it('never shows the change of two customers side by side', () => {
  tellChange('first', 155)
  expect(shown()).toEqual([expect.stringContaining('Change R155.00')])
  tellChange('second', 55)
  // The line was slow: the first sale is settled after the second has been paid.
  tellSaleDone('first', 'Sale completed!', 155)
  // This sale is still the latest, so its change moves into the description.
  tellSaleDone('second', 'Sale completed!', 55)
  expect(shown().filter((message) => message.includes('Change'))).toEqual([
    expect.stringContaining('Change R55.00'),
  ])
})

it('leaves nothing of a payment that failed beside the sale that was made of it', () => {
  notify.error('No answer', { id: CHARGE_MESSAGE, description: 'Press Pay with APP again.' })
  // A change of 0 shows no toast, but still dismisses the failure.
  tellChange('third', 0)
  tellSaleDone('third', 'Sale completed!', 0)
  expect(shown().filter((message) => /No answer|Press Pay/.test(message))).toEqual([])
  expect(shown()).toContainEqual(expect.stringContaining('Sale completed!'))
})
