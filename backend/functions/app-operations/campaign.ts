import { z } from 'zod'
import type { Sql } from '../../db/database'
import type { Scope } from './action'

export const campaignFields = z.object({
  /** Made by the page: a repeat after a lost answer adds no second campaign. */
  id: z.uuid(),
  title: z.string().trim().max(120),
  body: z.string().trim().max(500),
  cohort: z.enum(['all', 'active', 'inactive']),
  tiers: z.array(z.enum(['bronze', 'silver', 'gold', 'platinum'])),
  scheduledAt: z.iso.datetime().nullable(),
  postId: z.uuid().nullable(),
})

export type Campaign = z.output<typeof campaignFields>

export interface Audience {
  /** Members who agree to be written to, and their phones. */
  patrons: number
  devices: number
  /** Members left out because they don't agree. */
  suppressed: number
}

/** Whom it would reach at this moment. */
export async function audienceOf(
  sql: Sql,
  { customerId }: Scope,
  { cohort, tiers }: Pick<Campaign, 'cohort' | 'tiers'>,
): Promise<Audience> {
  const { rows } = await sql.query<{ audience: Audience }>(
    `select internal.campaign_audience(jsonb_populate_record(null::internal.push_campaigns, $1)) as audience`,
    [JSON.stringify({ customer_id: customerId, cohort, tiers })],
  )
  return rows[0]!.audience
}
