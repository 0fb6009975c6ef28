import { money } from '@/shared/officeText'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { type Plan, planSchema, savePlan, withVat, yearlyPrice } from './plans'

/** `plan` of a new one is its place in the list. */
export function PlanForm({ plan }: { plan: Plan | number }) {
  const isNew = typeof plan === 'number'
  const form = useRecordForm({
    schema: planSchema,
    record: isNew ? { sort_order: plan, is_active: true } : plan,
    save: savePlan,
    success: isNew ? 'Plan created' : 'Plan updated',
    refresh: ['subscription_plans', 'company_subscriptions'],
  })
  const { control, watch, setValue } = form
  const monthly = watch('monthly_price')
  return (
    <RecordForm
      form={form}
      title={isNew ? 'New Subscription Plan' : 'Edit Plan'}
      subtitle="All prices are excluding VAT (15%). Annual = Monthly × 10 (2 months free). An empty price is agreed with each company."
      saveLabel={isNew ? 'Create Plan' : 'Update Plan'}
    >
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="name" label="Plan Name" required>
          {(field) => <Input {...field} autoComplete="off" />}
        </FormField>
        <FormField control={control} name="slug" label="Slug">
          {(field) => <Input {...field} autoComplete="off" placeholder="auto-generated" />}
        </FormField>
      </div>
      <FormField control={control} name="description" label="Description">
        {(field) => <Textarea {...field} rows={2} />}
      </FormField>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField
          control={control}
          name="monthly_price"
          label="Monthly Price (R)"
          hint={monthly !== null && `Monthly + VAT: ${money(withVat(monthly))}`}
        >
          {(field) => (
            <NumberField
              {...field}
              min={0}
              prefix="R"
              placeholder="Custom"
              onValueChange={(price) => {
                field.onValueChange(price)
                setValue('yearly_price', yearlyPrice(price), { shouldDirty: true })
              }}
            />
          )}
        </FormField>
        <FormField
          control={control}
          name="yearly_price"
          label="Annual Price (R)"
          hint={monthly !== null && `Auto: ${money(yearlyPrice(monthly))}`}
        >
          {(field) => <NumberField {...field} min={0} prefix="R" placeholder="Custom" />}
        </FormField>
        <FormField control={control} name="sort_order" label="Sort Order">
          {(field) => <NumberField {...field} decimals={0} />}
        </FormField>
      </div>
      <FormSwitch control={control} name="is_active" label="Active" />
      <FormSwitch control={control} name="is_hidden" label="Hidden (admin-only custom package)" />
    </RecordForm>
  )
}
