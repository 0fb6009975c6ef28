import { isEmailAddress } from '@/shared/emailAddress'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { type CentreFields, invokeAppOperations } from './appOperations'
import { isHexColour, isWebAddress } from './settingRules'

const optional = (isRight: (text: string) => boolean, message: string) =>
  z.string().check(z.refine((text) => !text.trim() || isRight(text.trim()), message))
const address = optional(isWebAddress, 'An address begins with https://')
const colour = optional(isHexColour, 'Write a colour as #3b82f6')

export const configurationSchema = z.object({
  app_display_name: z.string(),
  logo_url: address,
  splash_image_url: address,
  primary_color: colour,
  accent_color: colour,
  terms_url: address,
  privacy_url: address,
  support_email: optional(isEmailAddress, 'This is no e-mail address'),
  support_phone: z.string(),
  app_description: z.string(),
  app_status: z.string(),
  loyalty_enabled: z.boolean(),
  online_ordering_enabled: z.boolean(),
  push_notifications_enabled: z.boolean(),
  dependent_profiles_enabled: z.boolean(),
  qr_member_code_enabled: z.boolean(),
})

export const featuresSchema = z.object({
  wallet_balance_enabled: z.boolean(),
  wallet_topups_enabled: z.boolean(),
  wallet_payment_authorization_enabled: z.boolean(),
  wallet_support_enabled: z.boolean(),
  support_tickets_enabled: z.boolean(),
  community_enabled: z.boolean(),
  marketing_push_enabled: z.boolean(),
  wallet_topup_min_cents: z.nullable(z.number()),
  wallet_topup_max_cents: z.nullable(z.number()),
  wallet_topup_daily_cap_cents: z.nullable(z.number()),
})

type Changes<Schema extends z.ZodMiniType> = Pick<RecordChange<z.output<Schema>>, 'changes'>

// Two people may change settings at once, so only what was changed is sent.

export const saveConfiguration =
  (customerId: string) =>
  ({ changes }: Changes<typeof configurationSchema>) =>
    invokeAppOperations('save_settings', customerId, {
      patch: changes as CentreFields<'save_settings'>['patch'],
    })

/** Only administrators change what members do with their money. */
export const saveFeatures =
  (customerId: string) =>
  ({ changes }: Changes<typeof featuresSchema>) =>
    invokeAppOperations('save_wallet_capabilities', customerId, {
      patch: changes as CentreFields<'save_wallet_capabilities'>['patch'],
    })
