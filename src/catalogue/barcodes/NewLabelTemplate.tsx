import { useAuth } from '@/core/session/AuthProvider'
import { saveRow } from '@/core/writes'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { LABEL_LINES, LABEL_TYPES, labelTemplateSchema, NEW_LABEL_TEMPLATE } from './labels'

export function NewLabelTemplate({ tenantId }: { tenantId: string }) {
  const userId = useAuth().user?.id
  const form = useRecordForm({
    schema: labelTemplateSchema,
    record: NEW_LABEL_TEMPLATE,
    save: saveRow('barcode_labels', { tenant_id: tenantId, created_by: userId }),
    success: 'Label template saved',
    refresh: ['barcode_labels'],
  })
  const { control } = form
  return (
    <RecordForm form={form} title="New Label Template" saveLabel="Save Template">
      <FormField control={control} name="name" label="Name">
        {(field) => <Input {...field} placeholder="e.g. Shelf Edge Label" />}
      </FormField>
      <FormField control={control} name="label_type" label="Type">
        {(field) => <Select {...field} options={LABEL_TYPES} />}
      </FormField>
      <div className="grid grid-cols-2 gap-4">
        <FormField control={control} name="width_mm" label="Width (mm)">
          {(field) => <NumberField {...field} min={0} trimZeros />}
        </FormField>
        <FormField control={control} name="height_mm" label="Height (mm)">
          {(field) => <NumberField {...field} min={0} trimZeros />}
        </FormField>
      </div>
      <fieldset className="grid grid-cols-2 gap-3">
        <legend className="mb-2 text-muted-foreground text-xs">Show on Label</legend>
        {LABEL_LINES.map(({ name, label }) => (
          <FormSwitch key={name} control={control} name={name} label={label} />
        ))}
      </fieldset>
    </RecordForm>
  )
}
