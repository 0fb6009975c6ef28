import { addDays, type TradingDate } from '@/shared/tradingDay'

export interface Period {
  from: TradingDate
  to: TradingDate
}

/** All sales of so many days are read within the backend's patience, also at 25 busy stores. */
const DAYS_AT_ONCE = 90

/** A long period in parts that follow each other. Days in the wrong order are none. */
export function partsOf({ from, to }: Period): Period[] {
  const parts: Period[] = []
  for (let first = from; first <= to; first = addDays(first, DAYS_AT_ONCE)) {
    const last = addDays(first, DAYS_AT_ONCE - 1)
    parts.push({ from: first, to: last < to ? last : to })
  }
  return parts
}
