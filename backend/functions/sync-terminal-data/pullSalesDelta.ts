import { z } from 'zod'
import { terminalAction } from './action'
import { drawerHistory, salesWithRows } from './salesHistory'

/** Some 3 MB of reply, which a bad line still brings within a minute. */
const SALES_A_REPLY = 2000
/** A transaction writes its times when it starts to write, and shows them when it ends. */
const OVERLAP = 5 * 60_000

export const pullSalesDelta = terminalAction<'pull_sales_delta'>({
  fields: z.object({ sinceISO: z.iso.datetime({ offset: true }) }),
  async run({ sql, fields, place }) {
    const { sinceISO } = fields
    const changed = await salesWithRows(
      sql,
      `updated_at >= $2 order by updated_at, id limit ${SALES_A_REPLY}`,
      [place.branchId, sinceISO],
    )
    const newest = changed.sales.at(-1)?.updated_at ?? null
    return {
      ...changed,
      ...(await drawerHistory(sql, place.branchId, sinceISO, null)),
      nextSinceISO: changed.sales.length === SALES_A_REPLY ? newest : null,
      cursorISO: newest && new Date(Date.parse(newest) - OVERLAP).toISOString(),
    }
  },
})
