import { z } from 'zod'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'
import { IS_LATE } from './printJobs'

/** The latest, as a page shows them. */
const LATEST = 50
/** All slips of a bad evening: whoever begins again with them leaves none behind. */
const MOST_TROUBLED = 500

export interface ListedPrintJob {
  id: string
  job_type: string | null
  status: string
  attempts: number
  max_attempts: number
  error_message: string | null
  order_number: string | null
  created_at: string
  printer_id: string | null
  /** Null when it was removed. */
  printer_name: string | null
  /** It is due, and no till that reaches the printer prints it. */
  is_late: boolean
}

/** The branch's print jobs without what they print, the newest first. */
export default terminalAction({
  openToStaff: true,
  fields: z.object({
    /** Only those that somebody has to look after: they failed, or nobody prints them. */
    troubled: z.boolean().nullish(),
    jobIds: z.array(z.uuid()).max(LATEST).nullish(),
  }),
  async run({ sql, fields: { troubled, jobIds }, place: { branchId } }) {
    const wanted = troubled
      ? `status in ('queued', 'retrying', 'failed') and (status = 'failed' or ${IS_LATE}) and job_type is distinct from 'test'`
      : 'true'
    const jobs = await jsonRows<ListedPrintJob>(
      sql,
      `select j.id, job_type, j.status, attempts, max_attempts, error_message, order_number, j.created_at, printer_id,
         p.name as printer_name, j.is_late
       from (select *, ${IS_LATE} as is_late from print_jobs
             where branch_id = $1 and ${wanted} and ($2::uuid[] is null or id = any ($2))
             order by created_at desc, id desc limit $3) j
       left join branch_printers p on p.id = printer_id
       order by j.created_at desc, j.id desc`,
      [branchId, jobIds ?? null, troubled ? MOST_TROUBLED : LATEST],
    )
    return { jobs }
  },
})
