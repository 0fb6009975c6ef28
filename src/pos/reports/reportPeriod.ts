import { format } from 'date-fns'
import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { dayToDate } from '@/ui/fields/dateText'

export const PERIODS = {
  today: 'Today',
  week: 'This Week',
  month: 'This Month',
  custom: 'Custom',
} as const

export type ReportPeriod = keyof typeof PERIODS

/** Both belong to it. */
export interface Days {
  from: TradingDate
  to: TradingDate
}

/** Weeks begin on Monday. A custom day that is missing is today. */
export function daysOf(period: ReportPeriod, custom: Days): Days {
  const today = sastDateString()
  if (period === 'custom') return { from: custom.from || today, to: custom.to || today }
  if (period === 'week') {
    const sinceMonday = (new Date(today).getUTCDay() + 6) % 7
    const from = addDays(today, -sinceMonday)
    return { from, to: addDays(from, 6) }
  }
  if (period === 'month') {
    const from = `${today.slice(0, 8)}01`
    // 31 days after a first is always the next month.
    return { from, to: addDays(`${addDays(from, 31).slice(0, 8)}01`, -1) }
  }
  return { from: today, to: today }
}

export const periodLabel = ({ from, to }: Days): string =>
  [from, to].map((day) => format(dayToDate(day), 'dd MMM yyyy')).join(' – ')
