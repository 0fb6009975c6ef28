import { isEmailAddress } from '@/shared/emailAddress'
import { z } from '@/shared/zod'
import { FormCheckbox, FormField } from '@/ui/Form'
import { Input } from '@/ui/Input'
import { NumberField } from '@/ui/NumberField'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { FormSection } from '@/ui/Section'
import { Select } from '@/ui/Select'
import { type CentreFields, invokeAppOperations } from '../app/appOperations'
import type { Settlement } from './settlementFiles'

const SCHEDULES = [
  { value: 'weekly', label: 'Weekly summary' },
  { value: 'monthly', label: 'Monthly statement' },
  { value: 'weekly_and_monthly', label: 'Weekly summary + monthly statement' },
  { value: 'off', label: 'Off' },
] as const

const schema = z.object({
  fee_percent: z.number().check(z.minimum(0), z.maximum(100, 'The fee is 100% at most')),
  fee_fixed: z.number().check(z.minimum(0)),
  email_schedule: z.string(),
  extra_recipient: z
    .string()
    .check(z.refine((text) => !text.trim() || isEmailAddress(text.trim()), 'This is no e-mail address')),
  auto_email_enabled: z.boolean(),
})

interface FeeFormProps {
  customerId: string
  settings: Settlement['settings']
}

function FeeForm({ customerId, settings }: FeeFormProps) {
  const form = useRecordForm({
    schema,
    record: { ...settings, id: customerId },
    save: ({ changes }) =>
      invokeAppOperations('save_settlement_settings', customerId, {
        patch: changes as CentreFields<'save_settlement_settings'>['patch'],
      }),
    success: 'Merchant fee settings saved',
    failure: 'Could not save',
    refresh: ['app-operations'],
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title="Merchant / handling fee"
      subtitle="What HQ keeps to process bank refunds of store credits. It applies to every settlement figure, also of earlier periods."
    >
      <FormSection title="Fee">
        <FormField control={control} name="fee_percent" label="Handling fee %" className="sm:col-span-3">
          {(field) => <NumberField {...field} />}
        </FormField>
        <FormField
          control={control}
          name="fee_fixed"
          label="Fixed fee per transaction (R)"
          className="sm:col-span-3"
        >
          {(field) => <NumberField {...field} />}
        </FormField>
      </FormSection>
      <FormSection title="Statements">
        <FormCheckbox
          control={control}
          name="auto_email_enabled"
          label="Email each store its own statement automatically"
          className="sm:col-span-6"
        />
        <FormField
          control={control}
          name="email_schedule"
          label="Automatic statement schedule"
          className="sm:col-span-6"
        >
          {(field) => <Select {...field} options={SCHEDULES} />}
        </FormField>
        <FormField
          control={control}
          name="extra_recipient"
          label="Copy statements to (optional)"
          className="sm:col-span-6"
        >
          {(field) => (
            <Input {...field} type="email" autoComplete="off" placeholder="accounts@example.co.za" />
          )}
        </FormField>
      </FormSection>
    </RecordForm>
  )
}

interface FeeDialogProps extends FeeFormProps {
  isOpen: boolean
  onClose: () => void
}

export const FeeDialog = ({ isOpen, onClose, ...props }: FeeDialogProps) => (
  <FormDialog open={isOpen} onClose={onClose}>
    <FeeForm {...props} />
  </FormDialog>
)
