/*
 * Builds the queries for a company's active members and for one member's points movements, and
 * books manual corrections of points. The two query builders return functions, so nothing is asked
 * until the caller runs them, and the row types are derived from their select texts.
 */
import { backendClient } from '@/core/backendClient'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'
import type { RecordChange } from '@/ui/record/useRecordForm'

/** With the card that each member is filling. */
export const membersOf = (tenantId: string) => () =>
  backendClient
    .from('patrons')
    .select(
      'id, name, phone_number, email, tier, loyalty_points, lifetime_points, cumulative_spend, last_visit, created_at, cards:loyalty_stamp_cards(stamps_collected, stamps_required)',
    )
    .eq('customer_id', tenantId)
    .eq('is_active', true)
    .eq('cards.is_redeemed', false)

export type Member = RowOf<ReturnType<typeof membersOf>>

export const movementsOf = (memberId: string) => () =>
  backendClient.from('loyalty_transactions').select('*, author:profiles(full_name)').eq('patron_id', memberId)

export type PointsMovement = RowOf<ReturnType<typeof movementsOf>>

/**
 * Points may be null while the field is empty, but a reason of blanks alone is refused, as it is
 * trimmed before its length is checked.
 */
export const adjustSchema = z.object({
  points: z.nullable(z.number()),
  reason: z.string().check(z.trim(), z.minLength(1, 'Say why')),
})

/** The id is the form's own: sent again after a lost answer, it stands once. */
export const adjustPoints =
  (memberId: string) =>
  async ({ id, values }: RecordChange<z.output<typeof adjustSchema>>) => {
    // An empty amount is sent as 0.
    await backendClient
      .rpc('add_loyalty_points', {
        p_patron_id: memberId,
        p_points: values.points ?? 0,
        p_transaction_type: 'adjust',
        p_description: values.reason,
        p_id: id,
      })
      .throwOnError()
  }
