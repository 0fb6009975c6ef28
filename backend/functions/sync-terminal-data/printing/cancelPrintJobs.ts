import { z } from 'zod'
import { managerApproval, redeemApproval } from '../../runtime/approvals'
import { terminalAction } from '../action'
import { IS_LATE, tellJobsChanged } from './printJobs'

/** Gives up jobs that failed, or that nobody prints. What is on its way to the paper goes on. */
export default terminalAction({
  openToStaff: true,
  fields: z.object({
    jobIds: z.array(z.uuid()).min(1),
    /** Of a manager, also in the back office: a cancelled order is one that nobody cooks. */
    approval: managerApproval,
  }),
  async run({ sql, fields: { jobIds, approval }, place }) {
    const manager = await redeemApproval(sql, approval, place, 'cancel_print_jobs')
    const { rows } = await sql.query<{ id: string }>(
      `update print_jobs set status = 'cancelled', claimed_until = null,
         error_message = 'Cancelled via manager override' || coalesce(' by ' || $3, '')
       where id = any ($1::uuid[]) and branch_id = $2 and (status = 'failed' or ${IS_LATE})
       returning id`,
      [jobIds, place.branchId, manager.name],
    )
    await tellJobsChanged(sql, place.branchId)
    return { cancelled: rows.length }
  },
})
