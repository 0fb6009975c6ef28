import { saveRow } from '@/core/writes'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { NEW_TEMPLATE, type Template, templateSchema } from './templates'

export function TemplateForm({ template }: { template: Template | null }) {
  const form = useRecordForm({
    schema: templateSchema,
    record: template ?? NEW_TEMPLATE,
    save: saveRow('marketing_email_templates'),
    success: template ? 'Template updated' : 'Template created',
  })
  const { control } = form
  return (
    <RecordForm form={form} title={template ? 'Edit Template' : 'New Template'}>
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField control={control} name="trial_day" label="Trial day (1-14, blank = manual only)">
        {(field) => <NumberField {...field} min={1} max={60} decimals={0} className="w-32" />}
      </FormField>
      <FormField control={control} name="subject" label="Subject" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField
        control={control}
        name="body_html"
        label="Body (HTML)"
        required
        hint="Use HTML tags like <p>, <strong>, <ul>. Wrapped automatically with header/footer."
      >
        {(field) => <Textarea {...field} rows={10} className="min-h-60 font-mono" spellCheck={false} />}
      </FormField>
      <FormSwitch control={control} name="is_active" label="Active" />
    </RecordForm>
  )
}
