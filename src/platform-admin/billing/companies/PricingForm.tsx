import { FormField } from '@/ui/fields/Form'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { type CompanySubscription, PAYMENT_METHODS, pricingSchema, savePricing } from './companySubscriptions'

export function PricingForm({ subscription }: { subscription: CompanySubscription }) {
  const form = useRecordForm({
    schema: pricingSchema,
    record: subscription,
    save: savePricing,
    success: 'Pricing updated',
    refresh: ['company_subscriptions', 'billed_companies'],
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title={`Pricing & Payment — ${subscription.client}`}
      subtitle="Override the plan's standard price for this tenant. Leave blank to use the plan default. All amounts are VAT-inclusive (15%)."
      saveLabel="Save Pricing"
    >
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="price_override_monthly" label="Monthly Price Override (R)">
          {(field) => <NumberField {...field} min={0} prefix="R" placeholder="Plan default" />}
        </FormField>
        <FormField control={control} name="price_override_yearly" label="Yearly Price Override (R)">
          {(field) => <NumberField {...field} min={0} prefix="R" placeholder="Plan default" />}
        </FormField>
        <FormField control={control} name="discount_percent" label="Discount %">
          {(field) => <NumberField {...field} min={0} max={100} suffix="%" />}
        </FormField>
        <FormField
          control={control}
          name="discount_amount"
          label="Discount Amount (R)"
          hint="Off each bill, after the percentage"
        >
          {(field) => <NumberField {...field} min={0} prefix="R" />}
        </FormField>
      </div>
      <FormField control={control} name="payment_method" label="Payment Method">
        {(field) => <Select {...field} options={PAYMENT_METHODS} />}
      </FormField>
      <FormField control={control} name="admin_notes" label="Admin Notes">
        {(field) => (
          <Textarea {...field} rows={2} placeholder="Internal notes shown on invoice footer (optional)" />
        )}
      </FormField>
    </RecordForm>
  )
}
