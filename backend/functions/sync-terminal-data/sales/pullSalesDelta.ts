import { z } from 'zod'
import { terminalAction } from '../action'
import { drawerHistory, type SalesHistory, salesWithRows } from './salesHistory'

/** Some 3 MB of reply, which a bad line still brings within a minute. */
const SALES_A_REPLY = 2000
/** A transaction writes its times when it starts to write, and shows them when it ends. */
const OVERLAP = 5 * 60_000

/** Everything of the branch that was changed since then. */
export default terminalAction({
  fields: z.object({ sinceISO: z.iso.datetime({ offset: true }) }),
  async run({ sql, fields, place }): Promise<SalesHistory> {
    const { sinceISO } = fields
    const changed = await salesWithRows(
      sql,
      // A day end files many sales at one and the same time. Parted, they would be asked for again for ever.
      `updated_at >= $2 and not is_historical
       order by updated_at fetch first ${SALES_A_REPLY} rows with ties`,
      [place.branchId, sinceISO],
    )
    const newest = changed.sales.at(-1)?.updated_at ?? null
    const { rows } = await sql.query<{ now: string; next: string | null }>(
      `select to_jsonb(clock_timestamp()) #>> '{}' as now,
         to_jsonb($1::timestamptz + interval '1 microsecond') #>> '{}' as next`,
      [newest],
    )
    return {
      ...changed,
      ...(await drawerHistory(sql, place.branchId, sinceISO)),
      nextSinceISO: changed.sales.length >= SALES_A_REPLY ? rows[0]!.next : null,
      cursorISO: newest && new Date(Date.parse(newest) - OVERLAP).toISOString(),
      nowISO: rows[0]!.now,
    }
  },
})
