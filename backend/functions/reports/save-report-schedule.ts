import { z } from 'zod'
import { SCHEDULED_REPORTS } from '../../../src/reports/schedules/scheduledReports'
import { checkClock } from '../../reportMails/dueTimes'
import { Refusal, serverFunction } from '../runtime/define'

/**
 * Makes or changes a scheduled report. Whoever works at one branch schedules that branch alone, and whoever gives a schedule to
 * another one needs the right at both.
 */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    /** Made by the form: a second press finds the schedule that is there. */
    id: z.uuid(),
    isNew: z.boolean(),
    customerId: z.uuid('Select a tenant for this schedule'),
    branchId: z.uuid().nullable(),
    /** Where it belonged when it was opened. An earlier release can't change that, and doesn't say it. */
    seenBranchId: z.uuid().nullish(),
    name: z.string().trim().max(100).nullable(),
    reportKey: z.string(),
    cron: z.string().trim().max(100),
    timezone: z.string().max(60),
    recipients: z.array(z.email('One of the addresses is no e-mail address').toLowerCase()).max(50),
    groupIds: z.array(z.uuid()).max(20),
  }),
  async run({ sql, caller, input }) {
    const { id, isNew, customerId, branchId, reportKey, cron, timezone, recipients } = input
    const seenBranchId = isNew || input.seenBranchId === undefined ? branchId : input.seenBranchId
    if (!SCHEDULED_REPORTS.some(({ key }) => key === reportKey)) throw new Refusal('Choose a report')
    try {
      checkClock({ cron, timezone })
    } catch (error) {
      throw new Refusal(`This schedule can't be read: ${(error as Error).message}`)
    }
    // A group that was deleted meanwhile stands in the schedule until it is saved again.
    const { rows } = await sql.query<{ groupIds: string[] }>(
      `select array(
         select id from bi_report_recipient_groups where customer_id = $1 and id = any ($3::uuid[])) as "groupIds"
       where not exists (
         select from unnest($2::uuid[]) as place (id)
         where not case
           when place.id is null then $1 = any (access.tenants('office', '{view_analytics}'))
           else exists (
             select from branches
             where id = place.id and customer_id = $1 and id = any (access.branches('manager', '{view_analytics}')))
         end)`,
      [customerId, [branchId, seenBranchId], input.groupIds],
    )
    if (!rows[0]) throw new Refusal('You have no right to schedule these figures.', {}, 403)
    const { groupIds } = rows[0]
    if (!recipients.length && !groupIds.length)
      throw new Refusal('Add at least one recipient or recipient group')
    const row = [
      id,
      customerId,
      branchId,
      input.name || null,
      reportKey,
      cron,
      timezone,
      recipients,
      groupIds,
      caller.userId,
    ]
    const { affected } = await sql.query(
      isNew
        ? `insert into bi_report_schedules (
             id, customer_id, branch_id, name, report_key, schedule_cron, timezone, recipients, recipient_group_ids, user_id)
           values ($1, $2, $3, $4, $5, $6, $7, $8, $9, $10)
           on conflict (id) do update set
             name = excluded.name, report_key = excluded.report_key, schedule_cron = excluded.schedule_cron,
             timezone = excluded.timezone, recipients = excluded.recipients,
             recipient_group_ids = excluded.recipient_group_ids
           where bi_report_schedules.user_id = excluded.user_id`
        : // Whoever changes it stands for it from now on: it shows what he may see.
          `update bi_report_schedules set
             branch_id = $3, name = $4, report_key = $5, schedule_cron = $6, timezone = $7, recipients = $8,
             recipient_group_ids = $9, user_id = $10
           where id = $1 and customer_id = $2
             -- Where it is to be already, an earlier answer was lost.
             and (branch_id is not distinct from $11 or branch_id is not distinct from $3)`,
      isNew ? row : [...row, seenBranchId],
    )
    if (!affected) throw new Refusal('This schedule is gone, or belongs to another store.')
    return { ok: true }
  },
})
