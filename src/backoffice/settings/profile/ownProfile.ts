import { backendClient } from '@/core/backendClient'
import { ACCEPTED_DOCUMENTS } from '@/core/site/acceptedDocuments'
import { reachedRow, saveRow } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

export const profileSchema = z.object({
  full_name: z.string(),
  phone: z.string(),
  marketing_consent: z.boolean(),
})

export type OwnProfile = NonNullable<Awaited<ReturnType<typeof readOwnProfile>>>

export async function readOwnProfile(userId: string) {
  const [profile, factor] = await Promise.all([
    backendClient
      .from('profiles')
      .select('id, full_name, phone, marketing_consent')
      .eq('id', userId)
      .maybeSingle()
      .throwOnError(),
    backendClient
      .from('user_mfa_settings')
      .select('sms_mfa_enabled')
      .eq('user_id', userId)
      .maybeSingle()
      .throwOnError(),
  ])
  return profile.data && { ...profile.data, hasSecondFactor: factor.data?.sms_mfa_enabled === true }
}

const save = saveRow('profiles')

/**
 * `provePhone` has the owner enter a code that was sent to his new number, and the server then keeps it: the codes of his
 * sign-in go there from now on, and one wrong digit would lock him out. It answers the number as it is stored.
 */
export async function saveProfile(
  { changes, seen, ...record }: RecordChange<z.output<typeof profileSchema>>,
  provePhone?: (phone: string) => Promise<string>,
): Promise<object> {
  const { phone, ...rest } = changes
  const { phone: _, ...seenRest } = seen
  const consent = rest.marketing_consent
    ? { marketing_consent_version: ACCEPTED_DOCUMENTS.marketing.version }
    : {}
  if (!provePhone || phone === undefined)
    return save({ ...record, changes: { ...changes, ...consent }, seen })
  const proved = { phone: await provePhone(phone ?? '') }
  if (Object.keys(rest).length === 0) return proved
  return { ...(await save({ ...record, changes: { ...rest, ...consent }, seen: seenRest })), ...proved }
}

export async function turnOffSecondFactor(userId: string): Promise<void> {
  const { data } = await backendClient
    .from('user_mfa_settings')
    .delete()
    .eq('user_id', userId)
    .select('id')
    .throwOnError()
  reachedRow(data)
}
