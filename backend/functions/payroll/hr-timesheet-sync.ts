/*
 * Turns the clocked hours of a date range into timesheets, and answers how many were made and for
 * how many employees.
 */
import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'

/** A whole year is one press; more would keep the tills waiting. */
const MOST_DAYS = 366

const DAY_MS = 86_400_000

/** Makes timesheets of the clock for the people whom the caller manages. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ tenant_id: z.uuid(), start_date: z.iso.date(), end_date: z.iso.date() }),
  async run({ sql, input }): Promise<{ timesheets: number; employees: number }> {
    const { tenant_id, start_date, end_date } = input
    // Dates without a time are read as UTC midnight, so the result is in whole days. The same date
    // twice gives 0 and is allowed; 366 days apart still passes, 367 doesn't.
    const days = (Date.parse(end_date) - Date.parse(start_date)) / DAY_MS
    if (days < 0 || days > MOST_DAYS) throw new Refusal('Choose a range of up to one year.')
    const { rows } = await sql.query<{ timesheets: number; employees: number }>(
      `select internal.sync_hours(ids, $2, $3) as timesheets, cardinality(ids) as employees
       from (
         select array(
           select id from hr_employees
           where tenant_id = $1 and time_source = 'clock' and user_id is not null
             and (branch_id = any (access.branches('manager', '{manage_staff}'))
               or tenant_id = any (access.tenants('office', '{manage_staff}')))) as ids
       ) as clocked
       where $1 = any (access.tenants('manager', '{manage_staff}'))`,
      [tenant_id, start_date, end_date],
    )
    // No row means that the caller lacks the right to this company. With the right but no matching
    // employees there is still a row, because array() gives an empty list and its cardinality is
    // 0.
    if (!rows[0]) throw new Refusal('You have no right to make timesheets.', {}, 403)
    return rows[0]
  },
})
