import { format } from 'date-fns'
import { formatMoney } from '@/shared/money'

/** Texts of the day-end screens and slips. */

export const formatRand = (amount: unknown): string => formatMoney(amount, { prefix: 'R ' })

export const displayOrDash = (value: unknown, fallback = '—'): string =>
  value === null || value === undefined || value === '' ? fallback : String(value)

export function formatDateTimeOrDash(value: string | Date | null | undefined): string {
  if (!value) return '—'
  try {
    return format(new Date(value), 'dd MMM yyyy HH:mm')
  } catch {
    return String(value)
  }
}
