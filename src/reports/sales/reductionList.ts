import { backendClient } from '@/core/backendClient'
import type { RowSource } from '@/ui/dataTable/backendRows'
import type { ReportScope } from '../report/report'
import type { Reduction } from './reductions'

/** A discount, a void or a refund. */
export interface ListedReduction extends Pick<Reduction, 'kind'> {
  id: string
  sale_id: string
  created_at: string
  order_number: string | null
  staff: string | null
  reason: string | null
  amount: number
  total_amount: number
}

export const reductionsOf =
  ({ from, to }: Pick<ReportScope, 'from' | 'to'>, branchIds: readonly string[]) =>
  () => {
    const query = backendClient
      .from('sale_reductions')
      .select('id, sale_id, created_at, kind, order_number, staff, reason, amount, total_amount')
      .in('branch_id', branchIds)
      .gte('trading_date', from)
      .lte('trading_date', to)
    // Test sales show where a store is looked at by itself.
    const listed = branchIds.length > 1 ? query.eq('is_sandbox', false) : query
    // Types take every column of a view for one that may be empty.
    return listed as unknown as ReturnType<RowSource<ListedReduction>>
  }
