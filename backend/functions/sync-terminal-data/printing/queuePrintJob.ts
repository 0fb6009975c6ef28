import { z } from 'zod'
import type { Sql } from '../../../db/database'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { callTills, type PrintQueueReply, takePrintJob, tellJobsChanged } from './printJobs'

const jobFields = z.object({
  id: z.uuid(),
  printerId: z.uuid(),
  jobType: z.string(),
  payload: z.string().min(1),
  orderNumber: z.string().nullish(),
  /** Since it was ordered. Devices know how long ago that was better than what the time is. */
  waitedMs: z.number().nonnegative().nullish(),
  mayBeCopy: z.boolean().nullish(),
})

interface Reply extends PrintQueueReply {
  /** Why nobody will print it. */
  problem?: string
}

const REMOVED = 'Its printer was removed'

/** Keeps a job, and gives the page the printer's next one if it can print now. A repeat is recognised. */
export default terminalAction({
  fields: z.object({
    job: jobFields,
    pageId: z.uuid(),
    take: z.boolean(),
    /** The page has no way to the printer, and whoever has one shall print. */
    leave: z.boolean().nullish(),
  }),
  async run({ sql, fields, place }): Promise<Reply> {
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
    if (!rows[0]) {
      await keepAsFailed(sql, branchId, job)
      return { job: null, waitMs: null, problem: REMOVED }
    }
    if (leave) await callTills(sql, [job.printerId], terminalId)
    if (leave || !take) return { job: null, waitMs: null }
    return takePrintJob(sql, { branchId, pageId, printerIds: [job.printerId] })
  },
})

/** The order has waited on a till while its printer was removed, and is still one that nobody cooks. */
async function keepAsFailed(sql: Sql, branchId: string, job: z.output<typeof jobFields>): Promise<void> {
  const { affected } = await sql.query(
    `insert into print_jobs (id, branch_id, job_type, payload, order_number, may_be_copy, created_at, status, error_message)
     select $1, $2, $3, to_jsonb($4::text), $5, $6, now() - $7 * interval '1 millisecond', 'failed', $8
     where not exists (select from branch_printers where id = $9)
     on conflict (id) do update set id = excluded.id where print_jobs.branch_id = $2`,
    [
      ...[job.id, branchId, job.jobType, job.payload, job.orderNumber ?? null, job.mayBeCopy ?? false],
      ...[job.waitedMs ?? 0, REMOVED, job.printerId],
    ],
  )
  if (affected === 0) throw new Refusal('This branch has no such printer.', { code: 'INVALID' })
  await tellJobsChanged(sql, branchId)
}
