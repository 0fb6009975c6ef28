import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { type CompanySubscription, dueDaySchema, inDays, saveDueDay } from './companySubscriptions'

const SHORTCUTS = [
  ['Today + 30 days', 30],
  ['+ 7 days', 7],
  ['+ 14 days', 14],
] as const

function rhythm({ billing_cycle, payment_method }: CompanySubscription): string {
  if (billing_cycle === 'yearly') return 'Billing runs automatically once a year.'
  return payment_method === 'debit_order'
    ? 'Billing runs automatically by debit order, once a month.'
    : 'Billing runs automatically every 30 days.'
}

export function DueDayForm({ subscription }: { subscription: CompanySubscription }) {
  const form = useRecordForm({
    schema: dueDaySchema,
    record: subscription,
    save: saveDueDay,
    success: 'Next billing date updated',
    refresh: ['company_subscriptions', 'subscription_papers'],
  })
  return (
    <RecordForm
      form={form}
      title={`Next Billing Date — ${subscription.client}`}
      subtitle={`${rhythm(subscription)} Override the next run date below if needed.`}
    >
      <FormField control={form.control} name="next_billing_date" label="Next billing date" required>
        {(field) => <DateField {...field} />}
      </FormField>
      <div className="flex flex-wrap gap-2">
        {SHORTCUTS.map(([label, days]) => (
          <Button
            key={label}
            size="sm"
            variant="outline"
            onClick={() => form.setValue('next_billing_date', inDays(days), { shouldDirty: true })}
          >
            {label}
          </Button>
        ))}
      </div>
    </RecordForm>
  )
}
