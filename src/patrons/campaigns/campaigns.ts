import { momentOf } from '@/shared/typedMoment'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { type CentreReply, invokeAppOperations } from '../app/appOperations'

export type PushCampaign = CentreReply<'campaign_list'>['campaigns'][number]

export const COHORTS = [
  { value: 'all', label: 'All consented' },
  { value: 'active', label: 'Active' },
  { value: 'inactive', label: 'Inactive' },
] as const

export const TIERS = [
  { value: 'all', label: 'All tiers' },
  { value: 'bronze', label: 'Bronze' },
  { value: 'silver', label: 'Silver' },
  { value: 'gold', label: 'Gold' },
  { value: 'platinum', label: 'Platinum' },
] as const

export const CAMPAIGN_STATES: Record<PushCampaign['status'], string> = {
  draft: 'Draft',
  scheduled: 'Scheduled',
  sent: 'Sent',
  missed: 'Missed: push was off',
  cancelled: 'Cancelled',
}

export const campaignSchema = z.object({
  title: z.string().check(z.trim(), z.minLength(1, 'Enter a title'), z.maxLength(120)),
  body: z.string().check(z.trim(), z.minLength(1, 'Enter a message'), z.maxLength(500)),
  cohort: z.enum(['all', 'active', 'inactive']),
  tier: z.enum(['all', 'bronze', 'silver', 'gold', 'platinum']),
  scheduled_at: z.string(),
  post_id: z.string(),
})

type Values = z.output<typeof campaignSchema>

/** Whom a campaign is for, as the server asks it. */
export const targetOf = ({ cohort, tier }: Pick<Values, 'cohort' | 'tier'>) => ({
  cohort,
  tiers: tier === 'all' ? [] : [tier],
})

export const saveCampaign =
  (customerId: string) =>
  ({ id, values }: RecordChange<Values>) =>
    invokeAppOperations('campaign_save', customerId, {
      campaign: {
        id,
        title: values.title,
        body: values.body,
        ...targetOf(values),
        scheduledAt: values.scheduled_at ? momentOf(values.scheduled_at) : null,
        postId: values.post_id || null,
      },
    })
