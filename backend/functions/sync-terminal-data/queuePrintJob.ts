import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { terminalAction } from './action'
import { type PrintQueueReply, takePrintJob } from './printJobs'

/** Keeps a job, and gives the page the printer's next one if it can print now. A repeat is recognised. */
export default terminalAction({
  fields: z.object({
    job: z.object({ id: z.uuid(), printerId: z.uuid(), jobType: z.string(), payload: z.string().min(1) }),
    pageId: z.uuid(),
    take: z.boolean(),
  }),
  async run({ sql, fields: { job, pageId, take }, place: { branchId } }): Promise<PrintQueueReply> {
    const { rows } = await sql.query(
      `insert into print_jobs (id, branch_id, printer_id, job_type, payload, claimed_by)
       select $1, branch_id, id, $4, to_jsonb($5::text), $6 from branch_printers where id = $2 and branch_id = $3
       on conflict (id) do update set claimed_by = excluded.claimed_by where print_jobs.branch_id = $3
       returning id`,
      [job.id, job.printerId, branchId, job.jobType, job.payload, pageId],
    )
    if (!rows[0]) throw new Refusal('This branch has no such printer.', { code: 'INVALID' })
    if (!take) return { job: null, waitMs: null }
    return takePrintJob(sql, { branchId, pageId, printerIds: [job.printerId] })
  },
})
