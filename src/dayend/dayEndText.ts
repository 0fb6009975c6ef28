import { format, parseISO } from 'date-fns'
import { formatMoney } from '@/shared/money'
import { sastDateString, sastTimeString } from '@/shared/tradingDay'

/** Texts of the day-end screens and slips. */

export const formatRand = (amount: unknown): string => formatMoney(amount, { prefix: 'R ' })

export const displayOrDash = (value: unknown, fallback = '—'): string =>
  value === null || value === undefined || value === '' ? fallback : String(value)

/** By the clock of the trading dates, also on a device that is set to another zone. */
export function formatDateTimeOrDash(value: string | Date | null | undefined): string {
  if (!value) return '—'
  try {
    return `${format(parseISO(sastDateString(value)), 'dd MMM yyyy')} ${sastTimeString(value)}`
  } catch {
    return String(value)
  }
}
