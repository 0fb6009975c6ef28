/*
 * Retries one print job by passing it to `retryPrintJobs` as a list of one, so the answer has
 * either a refusal, which is thrown, or the printer that the job went to.
 */
import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { terminalAction } from './action'
import { retryPrintJobs } from './retryPrintJobs'

/** How tills of an earlier release begin again with one job. */
export default terminalAction({
  openToStaff: true,
  fields: z.object({
    jobId: z.uuid(),
    printerId: z.uuid().nullish(),
    pageId: z.uuid(),
  }),
  async run({ sql, fields: { jobId, printerId }, place: { branchId } }) {
    const { retried, refused } = await retryPrintJobs(sql, { branchId, jobIds: [jobId], printerId })
    if (refused[0]) throw new Refusal(refused[0].problem, { code: 'INVALID' })
    return { printerId: retried[0]!.printerId }
  },
})
