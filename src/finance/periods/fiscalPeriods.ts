import { backendClient } from '@/core/backendClient'
import { saveRow, updateExpected } from '@/core/writes'
import { monthName } from '@/shared/officeText'
import { addDays, type TradingDate } from '@/shared/tradingDay'
import { z } from '@/shared/zod'

export const fiscalPeriodsOf = (bookId: string) => ({
  queryKey: ['fiscal_periods', 'entries', bookId],
  async queryFn() {
    const { data } = await backendClient
      .rpc('fiscal_periods_with_entries', { _book_id: bookId })
      .throwOnError()
    return data
  },
})

export type FiscalPeriod = Awaited<ReturnType<ReturnType<typeof fiscalPeriodsOf>['queryFn']>>[number]

const MONTHS_OF_YEAR = 12

const partsOf = (day: TradingDate) =>
  day.split('-').map(Number) as [year: number, month: number, date: number]

/** Of a period that ends on the day before `next`. One that is no part of a year counts as a year. */
function monthsUntil(next: TradingDate, start: TradingDate): number {
  const [year, month, date] = partsOf(start)
  const [nextYear, nextMonth, nextDate] = partsOf(next)
  const months = (nextYear - year) * MONTHS_OF_YEAR + nextMonth - month
  return date === nextDate && months < MONTHS_OF_YEAR ? months : MONTHS_OF_YEAR
}

/**
 * As long as the latest period, and right after it. Whoever closes each month isn't offered a year: it would begin in the
 * middle of the book's own, and move the profit of all statements. The first period of a book is a year from 1 March.
 */
export function suggestFiscalPeriod(
  latest: Pick<FiscalPeriod, 'start_date' | 'end_date'> | undefined,
  today: TradingDate,
) {
  const start_date = latest ? addDays(latest.end_date, 1) : `${today.slice(0, 4)}-03-01`
  const months = latest ? monthsUntil(start_date, latest.start_date) : MONTHS_OF_YEAR
  const [year, month, date] = partsOf(start_date)
  const end_date = new Date(Date.UTC(year, month - 1 + months, date - 1)).toISOString().slice(0, 10)
  const named = new Set([start_date, end_date].map(monthName))
  return {
    name: months === MONTHS_OF_YEAR ? `FY${year}/${end_date.slice(0, 4)}` : [...named].join(' to '),
    start_date,
    end_date,
  }
}

export const fiscalPeriodSchema = z
  .object({
    name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
    start_date: z.string().check(z.minLength(1, 'Enter the first day')),
    end_date: z.string().check(z.minLength(1, 'Enter the last day')),
  })
  .check(
    z.refine(({ start_date, end_date }) => start_date <= end_date, {
      path: ['end_date'],
      message: 'The last day lies before the first',
    }),
  )

export const saveFiscalPeriod = (bookId: string) => saveRow('fiscal_periods', { book_id: bookId })

export const switchFiscalPeriod = ({ id, is_closed }: FiscalPeriod) =>
  updateExpected('fiscal_periods', id, { is_closed }, { is_closed: !is_closed })
