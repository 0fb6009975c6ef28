import type { ReactNode } from 'react'
import { isEmailAddress } from '@/shared/emailAddress'
import { z } from '@/shared/zod'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { FormPart } from '@/ui/record/FormPart'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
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

interface FeeCardProps {
  customerId: string
  settings: Settlement['settings']
  /** For who isn't an administrator of the company. */
  readOnly: boolean
  /** Beside Save. */
  action: ReactNode
}

/** What head office keeps of members' money, and who is told of the rest. */
export const FeeCard = (props: FeeCardProps) => (
  <FormPart inCard>
    <FeeForm {...props} />
  </FormPart>
)

function FeeForm({ customerId, settings, readOnly, action }: FeeCardProps) {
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
      subtitle="What HQ keeps to process bank refunds of store credits. Applied to every settlement figure below."
      saveLabel="Save fee settings"
      readOnly={readOnly}
      action={action}
    >
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
        <FormField control={control} name="fee_percent" label="Handling fee %">
          {(field) => <NumberField {...field} />}
        </FormField>
        <FormField control={control} name="fee_fixed" label="Fixed fee per transaction (R)">
          {(field) => <NumberField {...field} />}
        </FormField>
        <FormField control={control} name="email_schedule" label="Automatic statement schedule">
          {(field) => <Select {...field} options={SCHEDULES} />}
        </FormField>
        <FormField control={control} name="extra_recipient" label="Copy statements to (optional)">
          {(field) => (
            <Input {...field} type="email" autoComplete="off" placeholder="accounts@example.co.za" />
          )}
        </FormField>
      </div>
      <FormSwitch
        control={control}
        name="auto_email_enabled"
        label="Email each store its own statement automatically"
      />
    </RecordForm>
  )
}
