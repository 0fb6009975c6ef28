import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import type { AskReport } from './report'

/** As whoever is signed in. */
export const askReport: AskReport = async (report, { customerId, branchId, from, to }, options) => {
  const { data } = await backendClient
    .rpc('run_report', {
      _report: report,
      _customer_id: customerId,
      _branch_id: branchId || null,
      _from: from,
      _to: to,
      _options: options as Json,
    })
    .throwOnError()
  return data
}
