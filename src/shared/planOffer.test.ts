import { expect, it } from 'vitest'
import { planOffer } from './planOffer'

it.each([
  ['by the wanted cycle', [699, 6990], { cycle: 'yearly', price: 6990 }],
  ['by the only cycle that has a price', [699, 0], { cycle: 'monthly', price: 699 }],
  ['by the month where no yearly price was set', [699, null], { cycle: 'monthly', price: 699 }],
  ['for nothing only where both prices are nothing', [0, 0], { cycle: 'yearly', price: 0 }],
  ['not at all without a price', [null, null], null],
])('offers a plan %s', (_, [monthly_price, yearly_price], offer) => {
  expect(planOffer({ monthly_price: monthly_price!, yearly_price: yearly_price! }, 'yearly')).toEqual(offer)
})
