import { backendClient } from '@/core/backendClient'
import type { Update } from '@/core/writes'
import type { ClosedRange, TradingSchedule } from '../tradingSchedule'

/** Null for a branch without one. A failure throws: an empty schedule in its place would be saved over it. */
export async function readSchedule(branchId: string): Promise<TradingSchedule | null> {
  const { data } = await backendClient
    .from('branch_trading_schedules')
    .select('*')
    .eq('branch_id', branchId)
    .maybeSingle()
    .throwOnError()
  return data as TradingSchedule | null
}

interface ScheduleChanges {
  closed_weekdays?: number[]
  closed_dates?: string[]
  closed_ranges?: ClosedRange[]
  notes?: string | null
}

/** Only what was changed is written, so that two people may work on one schedule. */
export async function saveSchedule(branchId: string, tenantId: string, changes: ScheduleChanges) {
  const { data } = await backendClient
    .from('branch_trading_schedules')
    .upsert(
      { branch_id: branchId, tenant_id: tenantId, ...(changes as Update<'branch_trading_schedules'>) },
      { onConflict: 'branch_id' },
    )
    .select()
    .single()
    .throwOnError()
  return data
}
