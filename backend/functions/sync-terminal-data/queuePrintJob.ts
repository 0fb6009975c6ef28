import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { terminalAction } from './action'
import { type PrinterToServe, type PrintQueueReply, takePrintJob, tillsServing } from './printJobs'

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
    /** The page has no way to the printer, and whoever has one shall print. */
    leave: z.boolean().nullish(),
  }),
  async run({ sql, fields, place }): Promise<PrintQueueReply & { toServe: PrinterToServe[] }> {
    const { job, pageId, take, leave } = fields
    const { branchId, terminalId } = place
    const { rows } = await sql.query(
      `insert into print_jobs (id, branch_id, printer_id, job_type, payload, claimed_by, order_number, may_be_copy,
         created_at, next_attempt_at)
       select $1, branch_id, id, $4, to_jsonb($5::text), $6, $7, $8, ordered_at, ordered_at
       from branch_printers, cast(now() - $9 * interval '1 millisecond' as timestamptz) as ordered_at
       where id = $2 and branch_id = $3
       on conflict (id) do update set claimed_by = coalesce(excluded.claimed_by, print_jobs.claimed_by),
         may_be_copy = print_jobs.may_be_copy or excluded.may_be_copy
       where print_jobs.branch_id = $3
       returning id`,
      [
        ...[job.id, job.printerId, branchId, job.jobType, job.payload, leave ? null : pageId],
        ...[job.orderNumber ?? null, job.mayBeCopy ?? false, job.waitedMs ?? 0],
      ],
    )
    if (!rows[0]) throw new Refusal('This branch has no such printer.', { code: 'INVALID' })
    if (leave) {
      return { job: null, waitMs: null, toServe: await tillsServing(sql, [job.printerId], terminalId) }
    }
    const reply = take && (await takePrintJob(sql, { branchId, pageId, printerIds: [job.printerId] }))
    return { toServe: [], ...(reply || { job: null, waitMs: null }) }
  },
})
