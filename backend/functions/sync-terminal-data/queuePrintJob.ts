import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { terminalAction } from './action'
import { type PrintQueueReply, takePrintJob } from './printJobs'

/** Keeps a job, and gives the page the printer's next one if it can print now. A repeat is recognised. */
export default terminalAction({
  fields: z.object({
    job: z.object({
      id: z.uuid(),
      printerId: z.uuid(),
      jobType: z.string(),
      payload: z.string().min(1),
      orderNumber: z.string().nullish(),
      /** Since it was ordered. Devices know how long ago that was better than what the time is. */
      waitedMs: z.number().nonnegative().nullish(),
      mayBeCopy: z.boolean().nullish(),
    }),
    pageId: z.uuid(),
    take: z.boolean(),
  }),
  async run({ sql, fields: { job, pageId, take }, place: { branchId } }): Promise<PrintQueueReply> {
    const { rows } = await sql.query(
      `insert into print_jobs (id, branch_id, printer_id, job_type, payload, claimed_by, order_number, may_be_copy,
         created_at, next_attempt_at)
       select $1, branch_id, id, $4, to_jsonb($5::text), $6, $7, $8, ordered_at, ordered_at
       from branch_printers, cast(now() - $9 * interval '1 millisecond' as timestamptz) as ordered_at
       where id = $2 and branch_id = $3
       on conflict (id) do update set claimed_by = excluded.claimed_by,
         may_be_copy = print_jobs.may_be_copy or excluded.may_be_copy
       where print_jobs.branch_id = $3
       returning id`,
      [
        ...[job.id, job.printerId, branchId, job.jobType, job.payload, pageId],
        ...[job.orderNumber ?? null, job.mayBeCopy ?? false, job.waitedMs ?? 0],
      ],
    )
    if (!rows[0]) throw new Refusal('This branch has no such printer.', { code: 'INVALID' })
    if (!take) return { job: null, waitMs: null }
    return takePrintJob(sql, { branchId, pageId, printerIds: [job.printerId] })
  },
})
