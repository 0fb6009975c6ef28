import { backendClient } from '@/core/backendClient'
import { saveRow, updateExpected } from '@/core/writes'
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

/** The year after the latest period; the first one of a book begins on 1 March. */
export function suggestFiscalPeriod(latest: Pick<FiscalPeriod, 'end_date'> | undefined, today: TradingDate) {
  const start_date = latest ? addDays(latest.end_date, 1) : `${today.slice(0, 4)}-03-01`
  const [year = 0, month = 0, date = 0] = start_date.split('-').map(Number)
  const end_date = new Date(Date.UTC(year + 1, month - 1, date - 1)).toISOString().slice(0, 10)
  return { name: `FY${year}/${end_date.slice(0, 4)}`, start_date, end_date }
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
