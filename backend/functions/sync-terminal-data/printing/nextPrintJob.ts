import { z } from 'zod'
import type { Sql } from '../../../db/database'
import { terminalAction } from '../action'
import { failPrintJobs } from './failPrintJobs'
import { callTills, failStaleJobs, takePrintJob, tellJobsChanged } from './printJobs'

/** Notes how the page's jobs ended, and gives it the next one that is due on any of these printers. */
export default terminalAction({
  fields: z.object({
    pageId: z.uuid(),
    printerIds: z.array(z.uuid()),
    printed: z.array(z.uuid()),
    failed: z.object({ jobId: z.uuid(), error: z.string(), mayHavePrinted: z.boolean() }).nullish(),
  }),
  async run({ sql, caller, fields: { pageId, printerIds, printed, failed }, place }) {
    const { branchId } = place
    if (printed.length > 0) await notePrinted(sql, branchId, printed)
    const outcome = failed && (await failPrintJobs({ sql, place, caller }, { ...failed, pageId }))
    const unprinted = [...(outcome?.unprinted ?? []), ...(await failStaleJobs(sql, branchId))]
    const movedTo = outcome?.movedTo ?? null
    if (movedTo) await callTills(sql, [movedTo], place.terminalId)
    if (unprinted.length > 0) await tellJobsChanged(sql, branchId)
    return {
      movedTo,
      unprinted,
      // Tills of an earlier release name no orders.
      gaveUp: unprinted.map(({ problem }) => problem),
      ...(await takePrintJob(sql, { branchId, pageId, printerIds })),
    }
  },
})

/** As long as somebody may ask what became of an order. */
const KEPT = "interval '30 days'"
/** More than came in since they were last cleared away, and few enough to hold up nobody. */
const CLEARED_AT_ONCE = 200

async function notePrinted(sql: Sql, branchId: string, jobIds: string[]): Promise<void> {
  await sql.query(
    `with printed as (
       update print_jobs set status = 'printed', claimed_until = null where branch_id = $1 and id = any ($2::uuid[])
       returning printer_id
     )
     update branch_printers set status = 'online', last_heartbeat = now()
     -- In one order, or two tills that print on the same printers wait for each other.
     where id in (select id from branch_printers where id in (select printer_id from printed) order by id for no key update)`,
    [branchId, jobIds],
  )
  await sql.query(
    `delete from print_jobs where id in (
       select id from print_jobs where branch_id = $1 and status = 'printed' and created_at < now() - ${KEPT}
       order by created_at limit ${CLEARED_AT_ONCE} for update skip locked)`,
    [branchId],
  )
}
