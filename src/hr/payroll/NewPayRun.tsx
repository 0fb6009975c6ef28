import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import type { HrProps } from '../hrSections'
import {
  createdText,
  createPayRun,
  nextPeriodStart,
  type PayFrequency,
  type PayRun,
  payFrequenciesOf,
  payRunSchema,
  periodEnd,
} from './payRuns'

interface NewPayRunProps extends HrProps {
  /** Those that are there already. */
  runs: readonly PayRun[]
}

export function NewPayRun(props: NewPayRunProps) {
  const { data: frequencies, error, refetch } = useQuery(payFrequenciesOf(props.tenantId))
  if (error) return <LoadError what="The pay frequencies" error={error} onRetry={refetch} />
  if (!frequencies) return <Skeleton className="m-6 h-72" />
  return <NewPayRunForm {...props} frequencies={frequencies} />
}

/** People are paid on the last day unless somebody says otherwise. */
function endOf(frequency: PayFrequency | undefined, start: string) {
  const period_end = periodEnd(frequency?.code, start)
  return { period_end, pay_date: period_end }
}

function NewPayRunForm({
  tenantId,
  branchId,
  runs,
  frequencies,
}: NewPayRunProps & { frequencies: readonly PayFrequency[] }) {
  /** The next period of a frequency. */
  const periodOf = (frequency: PayFrequency | undefined) => {
    const period_start = nextPeriodStart(runs, frequency)
    return { period_start, ...endOf(frequency, period_start) }
  }
  const [schema] = useState(() => payRunSchema(frequencies))
  const form = useRecordForm({
    schema,
    record: { frequency_id: frequencies[0]?.id, ...periodOf(frequencies[0]) },
    save: createPayRun(tenantId, branchId),
    success: (opened, { values }) => createdText(opened, values.pay_date),
    failure: 'Failed to create pay run',
    refresh: ['hr_pay_runs'],
  })
  const { control, setValue, watch } = form
  const frequency = frequencies.find(({ id }) => id === watch('frequency_id'))

  function put(period: { period_start?: string; period_end: string; pay_date: string }) {
    for (const [name, value] of Object.entries(period))
      setValue(name as keyof typeof period, value, { shouldDirty: true, shouldValidate: true })
  }
  return (
    <RecordForm form={form} title="New Pay Run" saveLabel="Create">
      <FormField control={control} name="frequency_id" label="Pay Frequency" required>
        {({ onValueChange, ...field }) => (
          <Select
            {...field}
            placeholder="Pick frequency"
            options={frequencies.map(({ id, label }) => ({ value: id, label }))}
            onValueChange={(next) => {
              onValueChange(next)
              put(periodOf(frequencies.find(({ id }) => id === next)))
            }}
          />
        )}
      </FormField>
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-3">
        <FormField control={control} name="period_start" label="Period Start" required>
          {({ onValueChange, ...field }) => (
            <DateField
              {...field}
              onValueChange={(next) => {
                onValueChange(next)
                if (next) put(endOf(frequency, next))
              }}
            />
          )}
        </FormField>
        <FormField control={control} name="period_end" label="Period End" required>
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="pay_date" label="Pay Date" required>
          {(field) => <DateField {...field} />}
        </FormField>
      </div>
      <FormField control={control} name="description" label="Description (optional)">
        {(field) => <Input {...field} placeholder="e.g. May 2026 monthly run" autoComplete="off" />}
      </FormField>
    </RecordForm>
  )
}
