import { backendClient } from '@/core/backendClient'
import type { Insert, Row } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

export interface SpendTier {
  spend: number
  discount_pct: number
}

export type LoyaltySettings = Row<'loyalty_settings'>

/** Null where a company has never saved its programme. */
export async function readSettings(tenantId: string): Promise<LoyaltySettings | null> {
  const { data } = await backendClient
    .from('loyalty_settings')
    .select('*')
    .eq('customer_id', tenantId)
    .maybeSingle()
    .throwOnError()
  return data
}

export const settingsQuery = (tenantId: string) => ({
  queryKey: ['loyalty_settings', tenantId],
  queryFn: () => readSettings(tenantId),
})

export const PROGRAMS = [
  { value: 'stamp_card', label: 'Stamp Card', hint: 'Buy X items, get 1 free' },
  { value: 'bucket_spend', label: 'Spend Tiers', hint: 'Auto-discount based on cumulative spend' },
  { value: 'item_points', label: 'Item Points', hint: 'Earn points per item, redeem for free items' },
  {
    value: 'points_per_rand',
    label: 'Spend & Earn Points',
    hint: 'Earn points per rand spent, redeem for discounts',
  },
]

export const REWARDS = [
  { value: 'free_item', label: 'Free Item' },
  { value: 'discount_percent', label: '% Discount' },
  { value: 'discount_fixed', label: 'Fixed Discount (R)' },
]

export const MEMBER_TIERS = [
  { key: 'bronze_threshold', tier: 'bronze' },
  { key: 'silver_threshold', tier: 'silver' },
  { key: 'gold_threshold', tier: 'gold' },
  { key: 'platinum_threshold', tier: 'platinum' },
] as const

const number = z.nullable(z.number())

export const settingsSchema = z.object({
  is_enabled: z.boolean(),
  loyalty_scope: z.string(),
  program_type: z.string(),
  points_per_dollar: number,
  redemption_rate: number,
  min_points_to_redeem: number,
  points_expiry_days: number,
  stamp_target_count: number,
  stamp_reward_type: z.string(),
  stamp_reward_value: number,
  bucket_tiers: z.array(z.object({ id: z.string(), spend: number, discount_pct: number })),
  item_points_earn: number,
  item_points_redeem: number,
  bronze_threshold: number,
  silver_threshold: number,
  gold_threshold: number,
  platinum_threshold: number,
  welcome_points: number,
  birthday_bonus_points: number,
})

type Typed = z.output<typeof settingsSchema>

const DEFAULTS = {
  is_enabled: true,
  loyalty_scope: 'national',
  program_type: 'points_per_rand',
  points_per_dollar: 1,
  redemption_rate: 0.1,
  min_points_to_redeem: 100,
  points_expiry_days: null,
  stamp_target_count: 10,
  stamp_reward_type: 'free_item',
  stamp_reward_value: 0,
  item_points_earn: 1,
  item_points_redeem: 10,
  bronze_threshold: 0,
  silver_threshold: 1000,
  gold_threshold: 5000,
  platinum_threshold: 10_000,
  welcome_points: 0,
  birthday_bonus_points: 0,
}

/** What the form begins with. A company that has saved nothing yet sees what it has by itself. */
export function shownSettings(settings: LoyaltySettings | null) {
  const tiers = (settings?.bucket_tiers ?? []) as unknown as SpendTier[]
  return {
    ...DEFAULTS,
    ...settings,
    bucket_tiers: tiers.map(({ spend, discount_pct }, place) => ({ id: String(place), spend, discount_pct })),
  }
}

/** Without a stamp or a point there would be no programme, and an emptied field means what it was before anybody typed. */
const NEVER_ZERO = { stamp_target_count: 10, item_points_earn: 1, item_points_redeem: 10 }

/** An emptied amount is 0, save for the days after which points expire: without them they never do. */
export function storedSettings(changes: Partial<Typed>): Partial<Insert<'loyalty_settings'>> {
  const { bucket_tiers, ...rest } = changes
  const stored = Object.entries(rest).map(([name, value]) => {
    if (name === 'points_expiry_days') return [name, value || null]
    if (name in NEVER_ZERO) return [name, value || NEVER_ZERO[name as keyof typeof NEVER_ZERO]]
    return [name, value ?? 0]
  })
  return {
    ...Object.fromEntries(stored),
    ...(bucket_tiers && {
      bucket_tiers: bucket_tiers.map((tier) => ({
        spend: tier.spend ?? 0,
        discount_pct: tier.discount_pct ?? 0,
      })),
    }),
  }
}

/** A company has one programme. Only what was changed is written, so that two people may work on it. */
export const saveSettings =
  (tenantId: string) =>
  async ({ changes }: RecordChange<Typed>) => {
    const { data } = await backendClient
      .from('loyalty_settings')
      .upsert({ ...storedSettings(changes), customer_id: tenantId }, { onConflict: 'customer_id' })
      .select()
      .single()
      .throwOnError()
    return shownSettings(data)
  }

/** The next tier goes on in the steps that most shops take. */
export function nextTier(tiers: readonly { spend: number | null; discount_pct: number | null }[]): SpendTier {
  const last = tiers.at(-1)
  return { spend: (last?.spend ?? 0) + 500, discount_pct: (last?.discount_pct ?? 0) + 5 }
}
