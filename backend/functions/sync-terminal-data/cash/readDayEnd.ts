import { z } from 'zod'
import {
  closedDay,
  dayBlockers,
  dayFigures,
  drawerPayouts,
  drawersToBank,
  soldItems,
  tillsOfDay,
} from '../../day-end/dayState'
import { terminalAction } from '../action'

/**
 * Everything that a day end is made of, as it stands now: one request, so that nobody closes a day on figures of
 * different times. Without a date it is the day that the branch is trading on.
 */
export default terminalAction({
  fields: z.object({
    tradingDate: z.iso.date().nullish(),
    /** Missed days that shall be closed with it. */
    coveredDates: z.array(z.iso.date()).nullish(),
    /** Some hundred products, which only the daily report lists. */
    withItems: z.boolean().nullish(),
  }),
  async run({ sql, place, fields: { tradingDate, coveredDates, withItems } }) {
    const { rows } = await sql.query<{ runningDay: string; branchName: string; tenantName: string }>(
      `select
         internal.running_day(branches.id)::text as "runningDay", branches.name as "branchName",
         customers.name as "tenantName"
       from branches join customers on customers.id = customer_id where branches.id = $1`,
      [place.branchId],
    )
    const { runningDay, ...names } = rows[0]!
    const day = { branchId: place.branchId, tradingDate: tradingDate ?? runningDay, covered: coveredDates }
    return {
      ...names,
      tradingDate: day.tradingDate,
      runningDay,
      closed: await closedDay(sql, day),
      figures: await dayFigures(sql, day),
      drawers: await drawersToBank(sql, day),
      payouts: await drawerPayouts(sql, day),
      items: withItems ? await soldItems(sql, day) : null,
      tills: await tillsOfDay(sql, day),
      blockers: await dayBlockers(sql, day),
    }
  },
})
