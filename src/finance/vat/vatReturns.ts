import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { roundCents } from '@/shared/money'
import { day } from '@/shared/officeText'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { type Account, chartOf } from '../ledger/accounts'

/** In the order of screen and file, with the box of the revenue service's form that takes the figure. */
export const VAT201_FIELDS = [
  { key: 'field_1', label: 'Standard-rated supplies', box: '1' },
  { key: 'field_1a', label: 'VAT on standard-rated', box: '4' },
  { key: 'field_2', label: 'Zero-rated supplies', box: '2' },
  { key: 'field_3', label: 'Exempt supplies', box: '3' },
  { key: 'field_4', label: 'Change in use adjustments', box: '11' },
  { key: 'field_5', label: 'Total supplies', box: null },
  { key: 'field_6', label: 'Total output tax', box: '13' },
  { key: 'field_14', label: 'Capital goods input tax', box: '14' },
  { key: 'field_15', label: 'Standard input tax', box: '15' },
  { key: 'field_13', label: 'Total input tax deductible', box: '19' },
  { key: 'field_20', label: 'Net VAT payable / (refundable)', box: '20' },
] as const

interface Period {
  period_start: string
  period_end: string
}

async function figuresOf(bookId: string, { period_start, period_end }: Period) {
  const { data } = await backendClient
    .rpc('vat_return_figures', { _book_id: bookId, _from: period_start, _to: period_end })
    .single()
    .throwOnError()
  return data
}

/** What was handed in keeps its figures; the others show those of today. */
export const vatReturnsOf = (bookId: string) => ({
  queryKey: ['vat_returns', 'figures', bookId],
  async queryFn() {
    const returns = await readAllPages((from, to) =>
      backendClient
        .from('vat_returns')
        .select('*')
        .eq('book_id', bookId)
        .order('period_start', { ascending: false })
        .range(from, to),
    )
    return Promise.all(
      returns.map(async (each) =>
        each.status === 'finalised' ? each : { ...each, ...(await figuresOf(bookId, each)) },
      ),
    )
  },
})

export type VatReturn = Awaited<ReturnType<ReturnType<typeof vatReturnsOf>['queryFn']>>[number]

/** What the form's first box asks for: the supplies with their VAT. */
export const suppliesWithVat = ({ field_1, field_1a }: Pick<VatReturn, 'field_1' | 'field_1a'>) =>
  roundCents(field_1 + field_1a)

export const periodText = ({ period_start, period_end }: Period) => {
  const [start, end] = [day(period_start), day(period_end)]
  return `${start.slice(-4) === end.slice(-4) ? start.slice(0, -5) : start} – ${end}`
}

export const vatReturnFile = (each: VatReturn) => ({
  name: `VAT201_${each.period_start}_${each.period_end}.csv`,
  csv: [
    `VAT201 Return: ${each.period_start} to ${each.period_end}`,
    'Field,Amount',
    ...VAT201_FIELDS.map(({ key, label }) => `${label},R${each[key].toFixed(2)}`),
  ].join('\n'),
})

/** What moved on VAT accounts within the days of a return and is no part of it. */
export const outsideReturn = (bookId: string, { period_start, period_end }: Period) => ({
  queryKey: ['journal_entries', 'outside-vat-return', bookId, period_start, period_end],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .rpc('vat_outside_returns', { _book_id: bookId, _from: period_start, _to: period_end })
        .range(from, to),
    ),
})

export type OutsideLine = Awaited<ReturnType<ReturnType<typeof outsideReturn>['queryFn']>>[number]

const withVat = (accounts: readonly Account[]) => accounts.filter(({ is_vat_account }) => is_vat_account)

export const vatAccountsOf = (bookId: string) => ({ ...chartOf(bookId), select: withVat })

export const vatReturnSchema = z
  .object({
    period_start: z.string().check(z.minLength(1, 'Enter the first day')),
    period_end: z.string().check(z.minLength(1, 'Enter the last day')),
  })
  .check(
    z.refine(({ period_start, period_end }) => period_start <= period_end, {
      path: ['period_end'],
      message: 'The last day lies before the first',
    }),
  )

export const createVatReturn =
  (bookId: string) =>
  async ({ id, values }: RecordChange<z.output<typeof vatReturnSchema>>) => {
    await backendClient
      .rpc('create_vat_return', {
        _id: id,
        _book_id: bookId,
        _from: values.period_start,
        _to: values.period_end,
      })
      .throwOnError()
  }

export async function finaliseVatReturn({ id }: VatReturn) {
  await backendClient.rpc('finalise_vat_return', { _id: id }).throwOnError()
}

export async function reopenVatReturn({ id }: VatReturn) {
  await backendClient.rpc('reopen_vat_return', { _id: id }).throwOnError()
}
