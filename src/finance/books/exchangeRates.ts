import { backendClient } from '@/core/backendClient'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'
import type { RecordChange } from '@/ui/record/useRecordForm'

export const ratesOf = (bookId: string) => () =>
  backendClient
    .from('exchange_rates')
    .select('id, rate_date, from_currency, to_currency, rate, source')
    .eq('book_id', bookId)

export type Rate = RowOf<ReturnType<typeof ratesOf>>

const currency = z.string().check(z.regex(/^[A-Z]{3}$/, 'Three letters, such as USD'))

export const rateSchema = z.object({
  rate_date: z.string().check(z.minLength(1, 'Enter the day')),
  from_currency: currency,
  to_currency: currency,
  rate: z.number('Enter a positive rate').check(z.positive('Enter a positive rate')),
  source: z.string(),
})

export type RateValues = z.output<typeof rateSchema>

/** A day has one rate for each pair: a second one takes its place. */
export const saveRate =
  (bookId: string) =>
  async ({ values }: RecordChange<RateValues>) => {
    await backendClient
      .from('exchange_rates')
      .upsert(
        { ...values, book_id: bookId, source: values.source.trim() || 'manual' },
        { onConflict: 'book_id,rate_date,from_currency,to_currency' },
      )
      .throwOnError()
  }
