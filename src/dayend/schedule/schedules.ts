import { backendClient } from '@/core/backendClient'
import { changeSeenRow, type Insert, insertOnlyRow } from '@/core/writes'
import type { ClosedRange, TradingSchedule as Schedule } from '../tradingSchedule'

type TradingSchedule = Schedule & { id: string }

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

interface ScheduleValues {
  closed_weekdays?: number[]
  closed_dates?: string[]
  closed_ranges?: ClosedRange[]
  notes?: string | null
}

interface ScheduleChange {
  changes: ScheduleValues
  seen: ScheduleValues
}

/** Only what was changed is written, and only over what its user saw: two people may work on one schedule. */
export const saveSchedule =
  (place: { branch_id: string; tenant_id: string }, read: TradingSchedule | null) =>
  ({ changes, seen }: ScheduleChange) =>
    read
      ? changeSeenRow('branch_trading_schedules', read.id, seen, changes)
      : insertOnlyRow('branch_trading_schedules', {
          ...place,
          ...(changes as Partial<Insert<'branch_trading_schedules'>>),
        })
