import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { readDay } from '@/ui/fields/dateText'
import { useAddress } from '@/ui/useAddress'

export const firstDayOfMonth = (date: TradingDate = sastDateString()): TradingDate => `${date.slice(0, 7)}-01`

export function lastDayOfMonth(date: TradingDate = sastDateString()): TradingDate {
  const inNextMonth = addDays(firstDayOfMonth(date), 31)
  return addDays(firstDayOfMonth(inNextMonth), -1)
}

export interface Range {
  from: TradingDate
  to: TradingDate
}

/** The days that a page shows, from its address or else this month. */
export function useRange(): [Range, (range: Partial<Range>) => void] {
  const [params, change] = useAddress()
  const range = {
    from: readDay(params.get('from') ?? '') ?? firstDayOfMonth(),
    to: readDay(params.get('to') ?? '') ?? lastDayOfMonth(),
  }
  return [
    range,
    (chosen) =>
      change((now) => {
        for (const [end, day] of Object.entries(chosen)) now.set(end, day)
      }),
  ]
}
