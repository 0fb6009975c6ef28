import { z } from 'zod'
import type { Sql } from '../../../db/database'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { callTills, tellJobsChanged } from './printJobs'

/** More than a kitchen sends in an evening. */
const MOST = 2000

/** What a slip may be moved to: on labels and reports no cook looks for it. */
const TAKES_SLIPS = `coalesce(printer_type, '') not in ('label', 'a4_report')`

/**
 * Begins again with jobs that failed or wait, on another printer where one is named. They belong to nobody then: any
 * device that reaches the printer may print them, the oldest first.
 */
export default terminalAction({
  openToStaff: true,
  fields: z.object({
    jobIds: z.array(z.uuid()).min(1).max(MOST),
    printerId: z.uuid().nullish(),
  }),
  async run({ sql, fields: { jobIds, printerId }, place: { branchId, terminalId } }) {
    if (printerId) await checkNewPrinter(sql, branchId, printerId)
    const { retried, refused } = await retryPrintJobs(sql, { branchId, jobIds, printerId })
    const printerIds = [...new Set(retried.map((job) => job.printerId))]
    await callTills(sql, printerIds, terminalId)
    await tellJobsChanged(sql, branchId)
    return { retried: retried.length, refused, printerIds }
  },
})

async function checkNewPrinter(sql: Sql, branchId: string, printerId: string): Promise<void> {
  const { rows } = await sql.query<{ name: string; takesSlips: boolean }>(
    `select name, ${TAKES_SLIPS} as "takesSlips" from branch_printers where id = $1 and branch_id = $2 and is_active`,
    [printerId, branchId],
  )
  if (!rows[0]) throw new Refusal('This branch has no such printer.', { code: 'INVALID' })
  if (!rows[0].takesSlips) throw new Refusal(`${rows[0].name} prints no slips.`, { code: 'INVALID' })
}

interface Wanted {
  branchId: string
  jobIds: string[]
  printerId?: string | null
}

interface Asked {
  id: string
  /** Null when it begins again. */
  problem: string | null
}

/** The list that somebody pressed the button in may be half a minute old, and a second slip is a second dish. */
const PROBLEM = `case
  when claimed_until > now() then 'It is being printed right now'
  when status not in ('queued', 'retrying', 'failed') then 'It was ' || status || ' in the meantime'
  when coalesce($3, printer_id) is null then 'Its printer was removed. Choose another one.' end`

export async function retryPrintJobs(sql: Sql, { branchId, jobIds, printerId = null }: Wanted) {
  const { rows: asked } = await sql.query<Asked>(
    `select id, ${PROBLEM} as problem from print_jobs
     where id = any ($1::uuid[]) and branch_id = $2 order by id for update`,
    [jobIds, branchId, printerId],
  )
  const { rows: retried } = await sql.query<{ printerId: string }>(
    `update print_jobs set status = 'queued', attempts = 0, error_message = null, claimed_by = null,
       claimed_until = null, may_be_copy = may_be_copy or claimed_until is not null, next_attempt_at = now(),
       printer_id = coalesce($2, printer_id)
     where id = any ($1::uuid[])
     returning printer_id as "printerId"`,
    [asked.filter(({ problem }) => !problem).map(({ id }) => id), printerId],
  )
  const refused = asked.flatMap(({ id, problem }) => (problem ? { jobId: id, problem } : []))
  const gone = jobIds.filter((id) => !asked.some((job) => job.id === id))
  return {
    retried,
    refused: [...refused, ...gone.map((jobId) => ({ jobId, problem: 'Print job not found' }))],
  }
}
