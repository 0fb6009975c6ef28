import { addDays, startOfTradingDayIso } from '@/shared/tradingDay'
import type { ReportScope } from '../report/report'

interface Query<Self> {
  eq: (column: string, value: string) => Self
  gte: (column: string, value: string) => Self
  lt: (column: string, value: string) => Self
}

/** Narrows a list to the days and the branch of a report. Without a branch it is the whole company that is read. */
export function within<Self extends Query<Self>>(query: Self, scope: ReportScope, at = 'created_at'): Self {
  const { customerId, branchId, from, to } = scope
  const placed = branchId ? query.eq('branch_id', branchId) : query.eq('customer_id', customerId)
  return placed.gte(at, startOfTradingDayIso(from)).lt(at, startOfTradingDayIso(addDays(to, 1)))
}
