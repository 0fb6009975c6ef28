import { useQuery } from '@tanstack/react-query'
import { day } from '@/shared/officeText'
import { DateField } from '@/ui/DateField'
import { FormField } from '@/ui/Form'
import { Input } from '@/ui/Input'
import { LoadError } from '@/ui/LoadError'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { Select } from '@/ui/Select'
import { Skeleton } from '@/ui/Skeleton'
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

function NewPayRunForm({
  tenantId,
  branchId,
  runs,
  frequencies,
}: NewPayRunProps & { frequencies: readonly PayFrequency[] }) {
  /** The next period of a frequency, paid on its last day unless somebody says otherwise. */
  const periodOf = (frequency: PayFrequency | undefined) => {
    const period_start = nextPeriodStart(runs, frequency)
    return { period_start, pay_date: periodEnd(frequency?.code, period_start) }
  }
  const form = useRecordForm({
    schema: payRunSchema,
    record: { frequency_id: frequencies[0]?.id, ...periodOf(frequencies[0]) },
    save: createPayRun(tenantId, branchId),
    success: (opened, { values }) => createdText(opened, values.pay_date),
    failure: 'Failed to create pay run',
    refresh: ['hr_pay_runs'],
  })
  const { control, setValue, watch } = form
  const frequency = frequencies.find(({ id }) => id === watch('frequency_id'))
  const start = watch('period_start')

  function put(period: { period_start?: string; pay_date: string }) {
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
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
        <FormField
          control={control}
          name="period_start"
          label="Period Start"
          required
          hint={start && `Period end: ${day(periodEnd(frequency?.code, start))}`}
        >
          {({ onValueChange, ...field }) => (
            <DateField
              {...field}
              onValueChange={(next) => {
                onValueChange(next)
                if (next) put({ pay_date: periodEnd(frequency?.code, next) })
              }}
            />
          )}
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
