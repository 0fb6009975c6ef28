/*
 * Checks which cycle and price planOffer picks from two prices, and which plans signUpOffer holds
 * back before or after asking it.
 */
import { expect, it } from 'vitest'
import { planOffer, signUpOffer } from './planOffer'

const plan = (monthly_price: number | null, yearly_price: number | null, more = {}) => ({
  slug: 'build',
  monthly_price,
  yearly_price,
  is_active: true,
  is_hidden: false,
  ...more,
})

// Yearly is wanted in every row, so a monthly offer shows the fallback to the only price above 0.
// An unset price counts as 0 there, yet doesn't make a plan free.
it.each([
  ['by the wanted cycle', [699, 6990], { cycle: 'yearly', price: 6990 }],
  ['by the only cycle that has a price', [699, 0], { cycle: 'monthly', price: 699 }],
  ['by the month where no yearly price was set', [699, null], { cycle: 'monthly', price: 699 }],
  ['for nothing only where both prices are nothing', [0, 0], { cycle: 'yearly', price: 0 }],
  ['not for nothing where one was never set', [0, null], null],
  ['not at all without a price', [null, null], null],
] as const)('offers a plan %s', (_, [monthly, yearly], offer) => {
  expect(planOffer(plan(monthly, yearly), 'yearly')).toEqual(offer)
})

it('lets people sign up for what the public list offers, and has a price', () => {
  expect(signUpOffer(plan(699, 6990), 'monthly')).toEqual({ cycle: 'monthly', price: 699 })
  // The first three are stopped by signUpOffer itself; the last is on the list, but planOffer
  // gives null for its slug.
  for (const more of [{ is_active: false }, { is_hidden: true }, { slug: null }, { slug: 'franchisor' }]) {
    expect(signUpOffer(plan(699, 6990, more), 'monthly'), JSON.stringify(more)).toBeNull()
  }
})
