import { count } from '@/shared/officeText'
import type { LoyaltySettings, SpendTier } from './loyalty'

/** What somebody has spent is told without cents. */
export const wholeRand = (amount: number): string => `R${count(Math.round(amount))}`

const READY = { stamps: 'Reward ready!', item: 'Free item available!' }

/** Whether somebody can have it now. */
export const isReady = (reward: string) => Object.values(READY).includes(reward)

export interface StampCard {
  stamps_collected: number
  stamps_required: number | null
}

/** "7/10", and what is missing for the reward. */
export function stampBalance(card: StampCard | undefined, settings: LoyaltySettings) {
  const collected = card?.stamps_collected ?? 0
  const required = card?.stamps_required || settings.stamp_target_count || 10
  const missing = required - collected
  return {
    balance: `${collected}/${required}`,
    part: collected / required,
    reward: missing > 0 ? `${missing} more for reward` : READY.stamps,
  }
}

export function itemReward(points: number, settings: LoyaltySettings): string {
  const missing = (settings.item_points_redeem || 10) - points
  return missing > 0 ? `${count(missing)} more for a free item` : READY.item
}

/** The discount that a member has reached, and how far the next one is. */
export function spendReward(spent: number, settings: LoyaltySettings): string {
  const tiers = (settings.bucket_tiers ?? []) as unknown as SpendTier[]
  const reached = tiers.findLast(({ spend }) => spend <= spent)
  const next = tiers.find(({ spend }) => spend > spent)
  return [
    reached && `${reached.discount_pct}% discount active`,
    next && `${wholeRand(next.spend - spent)} until ${next.discount_pct}% tier`,
  ]
    .filter(Boolean)
    .join(' · ')
}
