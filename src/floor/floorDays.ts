import { backendClient } from '@/core/backendClient'
import { addDays, sastDateString, sastTimeString, type TradingDate } from '@/shared/tradingDay'

/** Until then whoever comes in still finishes the night's work, and nobody has begun the evening. */
const NIGHT_IS_DONE = '12:00'

export interface FloorDays {
  today: TradingDate
  /** The first day whose guests may still sit here or come. */
  guests: TradingDate
  /** The day of the evening shift. */
  evening: TradingDate
}

/** `running` is the day on which the branch trades, which goes on past midnight until somebody closes it. */
export function floorDaysAt(now: Date, running: TradingDate): FloorDays {
  const today = sastDateString(now)
  if (sastTimeString(now) >= NIGHT_IS_DONE) return { today, guests: today, evening: today }
  // The evening's last task is to close its day: its list must outlive that.
  const lastNight = addDays(today, -1)
  return { today, guests: running, evening: running < lastNight ? running : lastNight }
}

/** Tablets stay on for weeks, and show the next day by themselves. */
const LOOK_EVERY_MS = 5 * 60_000

export const floorDaysOf = (branchId: string) => ({
  queryKey: ['day_end_closures', 'floor-days', branchId],
  refetchInterval: LOOK_EVERY_MS,
  async queryFn(): Promise<FloorDays> {
    const { data } = await backendClient.rpc('running_day', { _branch_id: branchId }).throwOnError()
    return floorDaysAt(new Date(), data)
  },
})
