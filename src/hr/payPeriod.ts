import { day } from '@/shared/officeText'

/** 1 Dec → 31 Dec 2026: the year is said twice only where it changes, for phones are narrow. */
export function payPeriod({ period_start, period_end }: PayPeriod): string {
  const isOneYear = period_start?.slice(0, 4) === period_end?.slice(0, 4)
  return `${isOneYear ? day(period_start).replace(/ \d+$/, '') : day(period_start)} → ${day(period_end)}`
}

interface PayPeriod {
  period_start: string | null
  period_end: string | null
}
