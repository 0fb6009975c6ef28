import { useQuery } from '@tanstack/react-query'
import { Lock } from 'lucide-react'
import { FormField } from '@/ui/fields/Form'
import { Select } from '@/ui/fields/Select'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { monthlyText, type Plan, plansQuery } from '../plans/plans'
import { type CompanySubscription, planSchema, savePlanChoice } from './companySubscriptions'

/** Cheapest first; those without a price last. */
const byPrice = (one: Plan, other: Plan) =>
  (one.monthly_price ?? Number.POSITIVE_INFINITY) - (other.monthly_price ?? Number.POSITIVE_INFINITY) || 0

export function PlanChoiceForm({ subscription }: { subscription: CompanySubscription }) {
  const { data: plans = [], error } = useQuery(plansQuery)
  const form = useRecordForm({
    schema: planSchema,
    record: subscription,
    save: savePlanChoice,
    success: 'Plan changed',
    refresh: ['company_subscriptions'],
  })
  return (
    <RecordForm
      form={form}
      title={`Change Plan — ${subscription.client}`}
      subtitle="The next bill is counted by the new plan."
      saveLabel="Apply Plan"
    >
      <FormField control={form.control} name="plan_id" label="Subscription Plan" required>
        {(field) => (
          <Select
            {...field}
            placeholder={error ? 'The plans could not be read' : 'Select plan'}
            options={plans
              .filter(({ is_active }) => is_active)
              .sort(byPrice)
              .map((plan) => ({
                value: plan.id,
                label: (
                  <span className="flex items-center gap-2">
                    {plan.is_hidden && <Lock aria-hidden className="size-4" />}
                    {plan.name} — {monthlyText(plan)}
                    {plan.is_hidden && ' (hidden)'}
                  </span>
                ),
              }))}
          />
        )}
      </FormField>
    </RecordForm>
  )
}
