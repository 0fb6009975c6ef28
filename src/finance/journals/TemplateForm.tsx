import { sastDateString } from '@/shared/tradingDay'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { FormLines } from '@/ui/record/FormLines'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { EMPTY_LINE, totalsOf } from './journalLines'
import { LineTotals, useLineColumns } from './lineFields'
import { FREQUENCIES, saveTemplate, templateSchema } from './recurring'

export function TemplateForm({ bookId }: { bookId: string }) {
  const columns = useLineColumns(bookId)
  const form = useRecordForm({
    schema: templateSchema,
    record: { frequency: 'monthly', next_run_date: sastDateString() },
    save: saveTemplate(bookId),
    success: 'Recurring journal template created',
    refresh: ['recurring_journals'],
  })
  const { control, watch } = form
  const [name, lines] = watch(['name', 'lines'])
  return (
    <RecordForm
      form={form}
      title="Create Recurring Journal"
      saveLabel="Create Template"
      incomplete={!name.trim() || lines.length === 0 || totalsOf(lines).difference !== 0}
    >
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="name" label="Name" required>
          {(field) => <Input {...field} autoComplete="off" placeholder="Monthly rent" />}
        </FormField>
        <FormField control={control} name="description" label="Description">
          {(field) => <Input {...field} autoComplete="off" />}
        </FormField>
        <FormField control={control} name="frequency" label="Frequency">
          {(field) => <Select {...field} options={FREQUENCIES} />}
        </FormField>
        <FormField control={control} name="next_run_date" label="Next Run Date" required>
          {(field) => <DateField {...field} />}
        </FormField>
      </div>
      <FormLines control={control} name="lines" empty={EMPTY_LINE} columns={columns} />
      <LineTotals lines={lines} />
    </RecordForm>
  )
}
