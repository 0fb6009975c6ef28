/*
 * Lists the company's members for an administrator who gives a reason, and notes that reason with
 * the number of rows before the list is returned. A reason of blanks alone is refused before any
 * query runs.
 */
import { z } from 'zod'
import { jsonRows } from '../sync-terminal-data/rows'
import { centreAction } from './action'
import { noteInTrail } from './trail'

interface ExportedMember {
  id: string
  name: string | null
  phone: string | null
  email: string | null
  member_code: string | null
  tier: string | null
  loyalty_points: number
  marketing_consent: boolean
  joined: string
  last_visit: string | null
}

/** All members with their names and numbers, for whoever says why. Nothing else gives them out. */
export default centreAction({
  right: 'administrator',
  fields: z.object({
    reason: z
      .string()
      .max(1000)
      .refine((text) => text.trim(), 'Say what this export is for.'),
  }),
  async run(call) {
    // `distinct on` with `id desc` keeps the newest marketing consent of each member, so one given
    // and later withdrawn reads as false, as does none at all. Numbers that start with `legacy-`
    // come out as null; members whose number starts with `deleted-` are left out.
    const rows = await jsonRows<ExportedMember>(
      call.sql,
      `select patrons.id, name, case when not starts_with(phone_number, 'legacy-') then phone_number end as phone,
         patrons.email, member_code, tier, loyalty_points,
         coalesce(consent.is_given, false) as marketing_consent, patrons.created_at as joined, last_visit
       from patrons
       left join patron_app_profiles as profile on profile.patron_id = patrons.id
       left join (
         select distinct on (patron_id) patron_id, is_given from internal.member_consents
         where kind = 'marketing' order by patron_id, id desc
       ) as consent on consent.patron_id = patrons.id
       where patrons.customer_id = $1 and not starts_with(phone_number, 'deleted-')
       order by name, patrons.id`,
      [call.scope.customerId],
    )
    // Awaited before the return, so a note that fails keeps the rows from going out.
    await noteInTrail(call, {
      action: 'patron.export',
      entityType: 'patrons',
      metadata: { reason: call.fields.reason, members: rows.length },
    })
    return { rows }
  },
})
