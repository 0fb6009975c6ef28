import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { terminalAction } from './action'

interface Found {
  status: string
  isClaimed: boolean
}

/** Begins again with a job that failed or waits, on another printer where one is named. */
export default terminalAction({
  openToStaff: true,
  fields: z.object({
    jobId: z.uuid(),
    printerId: z.uuid().nullish(),
    pageId: z.uuid(),
  }),
  async run({ sql, fields, place: { branchId } }) {
    const { jobId, pageId } = fields
    const { rows } = await sql.query<Found>(
      `select status, coalesce(claimed_until > now(), false) as "isClaimed"
       from print_jobs where id = $1 and branch_id = $2 for update`,
      [jobId, branchId],
    )
    if (!rows[0]) throw new Refusal('Print job not found', { code: 'INVALID' })
    // The list that somebody pressed the button in may be half a minute old, and a second slip a second dish.
    if (rows[0].isClaimed) throw new Refusal('It is being printed right now', { code: 'BUSY' })
    if (!['queued', 'retrying', 'failed'].includes(rows[0].status)) {
      throw new Refusal(`It was ${rows[0].status} in the meantime`, { code: 'INVALID' })
    }
    const queued = await sql.query<{ printer_id: string }>(
      `update print_jobs j set status = 'queued', attempts = 0, error_message = null, printer_id = p.id,
         next_attempt_at = now(), claimed_by = $3
       from branch_printers p
       where j.id = $1 and p.branch_id = $2 and p.id = coalesce($4, j.printer_id)
       returning j.printer_id`,
      [jobId, branchId, pageId, fields.printerId ?? null],
    )
    const printerId = queued.rows[0]?.printer_id
    if (!printerId) throw new Refusal('Its printer was removed. Choose another one.', { code: 'INVALID' })
    return { printerId }
  },
})
