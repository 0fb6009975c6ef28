/*
 * Converts between days and months by their text, and offers the last sixty months, the current
 * one included, as options for a search field.
 */
import { monthName } from '@/shared/officeText'
import { sastDateString, type TradingDate } from '@/shared/tradingDay'
import type { SearchOption } from '@/ui/fields/SearchSelect'
import { lastDayOfMonth } from '../hours/month'

/** A month is "2027-01". */
export const monthOf = (day: TradingDate): string => day.slice(0, 7)

export const firstDayOf = (month: string): TradingDate => `${month}-01`

export const lastDayOf = (month: string): TradingDate => lastDayOfMonth(firstDayOf(month))

/** So long the revenue service may ask for what was declared. */
const YEARS_KEPT = 5

/** This month first. */
export function monthChoices(today = sastDateString()): SearchOption[] {
  const [year, number] = today.split('-').map(Number) as [number, number]
  return Array.from({ length: 12 * YEARS_KEPT }, (_, back) => {
    // Date.UTC carries a month index below zero into the year before: from 2027-01, back = 1 asks
    // for index -1 and gives 2026-12.
    const month = new Date(Date.UTC(year, number - 1 - back)).toISOString().slice(0, 7)
    return { value: month, label: monthName(month) }
  })
}
