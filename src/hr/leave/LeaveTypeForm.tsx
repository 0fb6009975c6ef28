import { FormCheckbox, FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import {
  LEAVE_ACCRUAL_METHODS,
  LEAVE_CATEGORIES,
  type LeaveType,
  leaveTypeSchema,
  NEW_LEAVE_TYPE,
  saveLeaveType,
} from './leaveTypes'

const SWITCHES = [
  ['is_paid', 'Paid'],
  ['requires_approval', 'Requires approval'],
  ['allow_negative', 'Allow negative balance'],
  ['applies_to_probation', 'Applies during probation'],
  ['is_active', 'Active'],
] as const

export function LeaveTypeForm({ tenantId, type }: { tenantId: string; type: LeaveType | null }) {
  const form = useRecordForm({
    schema: leaveTypeSchema,
    record: type ?? NEW_LEAVE_TYPE,
    save: saveLeaveType(tenantId),
  })
  const { control, watch } = form
  const method = watch('accrual_method')
  return (
    <RecordForm form={form} title={type ? 'Edit Leave Type' : 'New Leave Type'}>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="code" label="Code" required>
          {(field) => <Input {...field} autoComplete="off" className="uppercase" />}
        </FormField>
        <FormField control={control} name="name" label="Name" required>
          {(field) => <Input {...field} autoComplete="off" />}
        </FormField>
        <FormField control={control} name="category" label="Category">
          {(field) => <Select {...field} options={LEAVE_CATEGORIES} />}
        </FormField>
        <FormField control={control} name="accrual_method" label="Accrual Method">
          {(field) => <Select {...field} options={LEAVE_ACCRUAL_METHODS} />}
        </FormField>
        {method === 'monthly' && (
          <FormField control={control} name="accrual_rate_days" label="Days accrued per month">
            {(field) => <NumberField {...field} min={0} />}
          </FormField>
        )}
        {method === 'cycle' && (
          <>
            <FormField control={control} name="cycle_months" label="Cycle months">
              {(field) => <NumberField {...field} min={0} decimals={0} />}
            </FormField>
            <FormField control={control} name="cycle_entitlement_days" label="Entitlement days / cycle">
              {(field) => <NumberField {...field} min={0} />}
            </FormField>
          </>
        )}
        <FormField control={control} name="max_balance_days" label="Max balance (days)">
          {(field) => <NumberField {...field} min={0} />}
        </FormField>
        <FormField
          control={control}
          name="requires_attachment_after_days"
          label="Attachment req. after (days)"
        >
          {(field) => <NumberField {...field} min={0} decimals={0} />}
        </FormField>
      </div>
      <div className="grid gap-2 sm:grid-cols-2">
        {SWITCHES.map(([name, label]) => (
          <FormCheckbox key={name} control={control} name={name} label={label} />
        ))}
      </div>
      <FormField control={control} name="notes" label="Notes">
        {(field) => <Textarea {...field} rows={2} />}
      </FormField>
    </RecordForm>
  )
}
