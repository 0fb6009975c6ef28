import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { deleteRow } from '@/core/writes'
import { day } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { confirm } from '@/ui/layers/confirm'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import type { BookProps } from '../ledger/books'
import { type Rate, type RateValues, rateSchema, ratesOf, saveRate } from './exchangeRates'

const RATE_DECIMALS = 6

const COLUMNS: DataColumn<Rate>[] = [
  { key: 'rate_date', header: 'Date', cell: ({ rate_date }) => day(rate_date) },
  { key: 'from_currency', header: 'From', width: 80, sortable: false, searchable: true, hideOnPhone: true },
  { key: 'to_currency', header: 'To', width: 80, sortable: false, searchable: true, hideOnPhone: true },
  {
    key: 'rate',
    header: 'Rate',
    width: 130,
    numeric: true,
    sortable: false,
    cell: ({ rate }) => rate.toFixed(RATE_DECIMALS),
  },
  {
    key: 'source',
    header: 'Source',
    width: 160,
    sortable: false,
    hideOnPhone: true,
    cell: ({ source }) => source || '—',
  },
]

export default function ExchangeRateList({ bookId }: BookProps) {
  const [isAdding, setAdding] = useState(false)
  /** The next rate is mostly for the same day. */
  const [last, setLast] = useState<Partial<RateValues>>({})
  const deleting = useSave((id: string) => deleteRow('exchange_rates', id), {
    success: 'Exchange rate deleted',
    refresh: ['exchange_rates'],
  })
  async function remove({ id, from_currency, to_currency, rate_date }: Rate) {
    const isSure = await confirm({
      title: 'Delete this rate?',
      consequence: `${from_currency} to ${to_currency} of ${day(rate_date)}`,
      action: 'Delete',
      destructive: true,
    })
    if (isSure) deleting.mutate(id)
  }
  return (
    <>
      <DataTable
        label="Exchange Rates"
        named
        name="rates"
        source={useMemo(() => ratesOf(bookId), [bookId])}
        columns={COLUMNS}
        defaultSort={{ key: 'rate_date', direction: 'desc' }}
        rowMenu={(rate) => [{ label: 'Delete', destructive: true, onSelect: () => remove(rate) }]}
        empty={{ title: 'No exchange rates yet. Add one to support multi-currency invoicing.' }}
        actions={
          <Button size="sm" onClick={() => setAdding(true)}>
            <Plus />
            Add Rate
          </Button>
        }
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)}>
        <RateForm bookId={bookId} last={last} onSaved={setLast} />
      </FormDialog>
    </>
  )
}

interface RateFormProps {
  bookId: string
  last: Partial<RateValues>
  onSaved: (values: RateValues) => void
}

function RateForm({ bookId, last, onSaved }: RateFormProps) {
  const form = useRecordForm({
    schema: rateSchema,
    record: {
      rate_date: sastDateString(),
      from_currency: 'USD',
      to_currency: 'ZAR',
      source: 'manual',
      ...last,
      rate: null,
    },
    save: saveRate(bookId),
    success: 'Exchange rate saved',
    refresh: ['exchange_rates'],
    onSaved: (_, { values }) => onSaved(values),
  })
  const { control, watch } = form
  const [from, to] = watch(['from_currency', 'to_currency'])
  return (
    <RecordForm form={form} title="Add / Update Exchange Rate">
      <div className="grid gap-4 sm:grid-cols-3">
        <FormField control={control} name="rate_date" label="Date" required>
          {(field) => <DateField {...field} />}
        </FormField>
        {(['from_currency', 'to_currency'] as const).map((name) => (
          <FormField
            key={name}
            control={control}
            name={name}
            label={name === 'to_currency' ? 'To' : 'From'}
            required
          >
            {({ onValueChange, ...field }) => (
              <Input
                {...field}
                autoComplete="off"
                maxLength={3}
                onValueChange={(text) => onValueChange(text.toUpperCase())}
              />
            )}
          </FormField>
        ))}
      </div>
      <FormField control={control} name="rate" label={`Rate (1 ${from || '?'} = ? ${to || '?'})`} required>
        {(field) => <NumberField {...field} decimals={RATE_DECIMALS} trimZeros />}
      </FormField>
      <FormField control={control} name="source" label="Source (optional)">
        {(field) => <Input {...field} autoComplete="off" placeholder="manual, ECB, SARB..." />}
      </FormField>
    </RecordForm>
  )
}
