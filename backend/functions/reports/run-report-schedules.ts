/*
 * Asks for a manual run of a report schedule by adding a row to bi_report_schedule_runs, with
 * company, branch and report copied from the schedule. The right it takes depends on the schedule:
 * one for the whole company where no branch is set, else one for that branch.
 */
import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'

/** Has a schedule sent at once, to try it. The runner does it within seconds. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ schedule_id: z.uuid(), force: z.literal(true) }),
  async run({ sql, input }) {
    const { rows } = await sql.query(
      `insert into bi_report_schedule_runs (schedule_id, customer_id, branch_id, report_key, triggered_by)
       select id, customer_id, branch_id, report_key, 'manual' from bi_report_schedules
       where id = $1 and case
         when branch_id is null then customer_id = any (access.tenants('office', '{view_analytics}'))
         else branch_id = any (access.branches('manager', '{view_analytics}'))
       end
       -- A second press while it is under way asks for the same.
       and not exists (
         select from bi_report_schedule_runs where schedule_id = $1 and triggered_by = 'manual' and status = 'running')
       returning id`,
      [input.schedule_id],
    )
    // The insert returns nothing for a missing right, but also while a manual run is under way.
    // This tells the two apart, so a second press gets an ok.
    const { rows: underWay } = await sql.query(
      `select from bi_report_schedule_runs where schedule_id = $1 and triggered_by = 'manual' and status = 'running'
         and customer_id = any (access.tenants('manager', '{view_analytics}'))`,
      [input.schedule_id],
    )
    if (!rows.length && !underWay.length) throw new Refusal('You have no right to send this report.', {}, 403)
    return { ok: true }
  },
})
