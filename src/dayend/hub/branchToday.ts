import { backendClient } from '@/core/backendClient'
import type { TradingDate } from '@/shared/tradingDay'
import type { DayEndState } from '../closeDay'

interface PlatformSums {
  orders: number
  gross: number
  commission: number
}

/** One sale, or several that the day lacks for the same reason. */
export interface UncountedSales {
  /** Sent by its till after the close, and waiting for a manager. Else it was rung after the close. */
  is_late: boolean
  number: number
  total: number
  /** When the first of them was rung, and its number. */
  since: string
  order_number: string | null
}

/** What a branch has done today, and what must be cleared before its day can end. */
export interface BranchToday {
  trading_date: TradingDate
  is_manager: boolean
  blockers: DayEndState['blockers']
  /** Null before the first sale. */
  sales: { count: number; total: number; cash: number; card: number } | null
  /** What the closed day was counted without. A backend of an earlier release doesn't say. */
  uncounted?: UncountedSales[]
  platforms: Record<string, PlatformSums>
}

export async function readBranchToday(branchId: string): Promise<BranchToday> {
  const { data } = await backendClient.rpc('branch_today', { _branch_id: branchId }).throwOnError()
  return data as unknown as BranchToday
}
