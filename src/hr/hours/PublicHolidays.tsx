import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { deleteRow, saveRow } from '@/core/writes'
import { day } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { z } from '@/shared/zod'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Label } from '@/ui/fields/Label'
import { NumberField } from '@/ui/fields/NumberField'
import { confirm } from '@/ui/layers/confirm'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import type { HrProps } from '../hrSections'
import { usePayrollScope } from '../PayrollScopeProvider'

const REFRESH = ['hr_public_holidays']

/** The country's days of a year, and those that the company has added. */
const holidaysOf = (tenantId: string, year: string) => ({
  queryKey: ['hr_public_holidays', tenantId, year],
  queryFn: async () => {
    const { data } = await backendClient
      .from('hr_public_holidays')
      .select()
      .or(`tenant_id.is.null,tenant_id.eq.${tenantId}`)
      .gte('holiday_date', `${year}-01-01`)
      .lte('holiday_date', `${year}-12-31`)
      .order('holiday_date')
      .order('id')
      .throwOnError()
    return data
  },
})
type Holiday = Awaited<ReturnType<ReturnType<typeof holidaysOf>['queryFn']>>[number]

const COLUMNS: DataColumn<Holiday>[] = [
  { key: 'holiday_date', header: 'Date', width: 140, cell: ({ holiday_date }) => day(holiday_date) },
  { key: 'name', header: 'Name' },
  { key: 'country', header: 'Country', width: 100, hideOnPhone: 'entirely' },
  {
    key: 'scope',
    header: 'Scope',
    width: 110,
    hideOnPhone: true,
    value: ({ tenant_id }) => (tenant_id ? 'Custom' : 'System'),
  },
  {
    key: 'is_paid',
    header: 'Paid',
    width: 80,
    hideOnPhone: 'entirely',
    cell: ({ is_paid }) => (is_paid ? 'Yes' : 'No'),
  },
]

const FIRST_YEAR = 2020
const LAST_YEAR = 2100

export default function PublicHolidays({ tenantId }: HrProps) {
  const [year, setYear] = useState<number | null>(Number(sastDateString().slice(0, 4)))
  const isYear = year !== null && year >= FIRST_YEAR && year <= LAST_YEAR
  const { data, error, refetch } = useQuery({ ...holidaysOf(tenantId, String(year)), enabled: isYear })
  const mayChange = usePayrollScope().holds('manage_staff', null)
  const [isAdding, setAdding] = useState(false)
  const deletion = useSave((id: string) => deleteRow('hr_public_holidays', id), {
    success: 'Deleted',
    refresh: REFRESH,
  })

  async function remove({ id, name, holiday_date }: Holiday) {
    const isAgreed = await confirm({
      title: 'Delete this holiday?',
      consequence: `${name} on ${day(holiday_date)} is then paid like any other day.`,
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) deletion.mutate(id)
  }

  return (
    <>
      <DataTable
        label="Public Holidays"
        note="ZA system defaults shown; add custom company holidays per tenant."
        fill
        rows={isYear ? data : []}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        rowMenu={
          mayChange
            ? (holiday) => [
                holiday.tenant_id !== null && {
                  label: 'Delete',
                  destructive: true,
                  onSelect: () => remove(holiday),
                },
              ]
            : undefined
        }
        empty={{
          title: isYear ? 'No holidays in this year' : `Enter a year from ${FIRST_YEAR} to ${LAST_YEAR}`,
        }}
        toolbar={
          <>
            <Label htmlFor="holiday-year">Year</Label>
            <NumberField
              id="holiday-year"
              className="h-control-sm w-20"
              value={year}
              onValueChange={setYear}
              min={0}
              decimals={0}
            />
          </>
        }
        actions={
          mayChange && (
            <Button size="sm" onClick={() => setAdding(true)}>
              <Plus />
              Add
            </Button>
          )
        }
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)} refresh={REFRESH}>
        <HolidayForm tenantId={tenantId} />
      </FormDialog>
    </>
  )
}

const schema = z.object({
  holiday_date: z.string().check(z.minLength(1)),
  name: z.string().check(z.trim(), z.minLength(1)),
})

function HolidayForm({ tenantId }: { tenantId: string }) {
  const form = useRecordForm({
    schema,
    record: {},
    save: saveRow('hr_public_holidays', { tenant_id: tenantId, country: 'ZA' }),
    success: 'Added',
  })
  return (
    <RecordForm form={form} title="Add Public Holiday">
      <FormField control={form.control} name="holiday_date" label="Date" required>
        {(field) => <DateField {...field} />}
      </FormField>
      <FormField control={form.control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
    </RecordForm>
  )
}
