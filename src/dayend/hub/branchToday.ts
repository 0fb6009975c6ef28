import { backendClient } from '@/core/backendClient'
import type { TradingDate } from '@/shared/tradingDay'
import type { DayEndState } from '../closeDay'

interface PlatformSums {
  orders: number
  gross: number
  commission: number
}

/** What a branch has done today, and what must be cleared before its day can end. */
export interface BranchToday {
  trading_date: TradingDate
  is_manager: boolean
  blockers: DayEndState['blockers']
  /** Null before the first sale. */
  sales: { count: number; total: number; cash: number; card: number } | null
  platforms: Record<string, PlatformSums>
}

export async function readBranchToday(branchId: string): Promise<BranchToday> {
  const { data } = await backendClient.rpc('branch_today', { _branch_id: branchId }).throwOnError()
  return data as unknown as BranchToday
}
