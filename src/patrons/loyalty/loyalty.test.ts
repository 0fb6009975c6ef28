/*
 * Checks the wording of members' progress towards a reward, and how settings are turned into form
 * values and back into what is stored.
 */
import { expect, it } from 'vitest'
import { type LoyaltySettings, nextTier, shownSettings, storedSettings } from './loyalty'
import { itemReward, spendReward, stampBalance } from './memberBalance'

/**
 * Holds just the fields that the tested functions read, hence the cast.
 */
const settings = {
  stamp_target_count: 8,
  item_points_redeem: 10,
  bucket_tiers: [
    { spend: 500, discount_pct: 5 },
    { spend: 1000, discount_pct: 10 },
  ],
} as unknown as LoyaltySettings

it('says how far a member is from his reward', () => {
  const card = (stamps_collected: number) => ({ stamps_collected, stamps_required: 10 })
  expect(stampBalance(card(7), settings)).toEqual({ balance: '7/10', part: 0.7, reward: '3 more for reward' })
  expect(stampBalance(card(12), settings).reward).toBe('Reward ready!')
  // Without a card the target comes from the settings, 8, and not from the 10 on the card above.
  expect(stampBalance(undefined, settings)).toEqual({ balance: '0/8', part: 0, reward: '8 more for reward' })
  expect([4, 10].map((points) => itemReward(points, settings))).toEqual([
    '6 more for a free item',
    'Free item available!',
  ])
  // At 750 the last tier reached is 500 and the next is 1000, so 250 is left.
  expect([100, 750, 1200].map((spent) => spendReward(spent, settings))).toEqual([
    'R400 until 5% tier',
    '5% discount active · R250 until 10% tier',
    '10% discount active',
  ])
})

it('stores a programme as its tills can read it, whatever was left empty', () => {
  // The form's tiers carry ids, which storing must drop again.
  const { bucket_tiers } = shownSettings(settings)
  expect(
    storedSettings({
      ...{ is_enabled: false, program_type: 'stamp_card', bucket_tiers },
      ...{ points_per_dollar: null, points_expiry_days: null, stamp_target_count: null, item_points_earn: 0 },
    }),
  ).toEqual({
    ...{ is_enabled: false, program_type: 'stamp_card', bucket_tiers: settings.bucket_tiers },
    ...{ points_per_dollar: 0, points_expiry_days: null, stamp_target_count: 10, item_points_earn: 1 },
  })
  // An empty list counts from zero, giving 500 and 5%.
  expect([nextTier([]), nextTier(bucket_tiers)]).toEqual([
    { spend: 500, discount_pct: 5 },
    { spend: 1500, discount_pct: 15 },
  ])
})
