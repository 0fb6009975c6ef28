import { useState } from 'react'
import { count, day } from '@/shared/officeText'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { BillingStart } from './BillingStart'
import {
  type CompanySubscription,
  companySubscriptions,
  confirmPayment,
  isUnpaid,
  SUBSCRIPTION_STATES,
} from './companySubscriptions'
import { DueDayForm } from './DueDayForm'
import { PlanChoiceForm } from './PlanChoiceForm'
import { PricingForm } from './PricingForm'
import { SubscriptionState } from './SubscriptionState'

function nextBill(subscription: CompanySubscription) {
  if (subscription.status === 'cancelled') return '—'
  // He pays for nothing more, though he is served until then.
  if (subscription.cancellation_requested_at) return `Ends ${day(subscription.cancellation_effective_date)}`
  const due = day(subscription.next_billing_date)
  return subscription.is_before_billing ? <State needs="soon">{due}, not charged</State> : due
}

const COLUMNS: DataColumn<CompanySubscription>[] = [
  { key: 'client', header: 'Client', searchable: true, cell: ({ client }) => client ?? '—' },
  {
    key: 'plan',
    header: 'Plan',
    width: 120,
    searchable: true,
    hideOnPhone: true,
    cell: ({ plan }) => plan ?? '—',
  },
  {
    key: 'state',
    header: 'Status',
    width: 104,
    searchable: true,
    sortable: false,
    cell: ({ status }) => <SubscriptionState status={status} />,
  },
  {
    key: 'terminal_count',
    header: 'Terminals',
    hint: 'As counted when the last bill fell due',
    width: 96,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ terminal_count }) => count(terminal_count),
  },
  {
    key: 'kds_count',
    header: 'KDS',
    width: 64,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ kds_count }) => count(kds_count),
  },
  {
    key: 'next_billing_date',
    header: 'Next Billing',
    width: 156,
    hideOnPhone: true,
    cell: nextBill,
  },
]

const FILTERS: DataFilter<CompanySubscription>[] = [
  { key: 'status', label: 'Status', kind: 'choice', options: SUBSCRIPTION_STATES },
  { key: 'next_billing_date', label: 'Next Billing', kind: 'days' },
  {
    key: 'is_before_billing',
    label: 'Charged by itself',
    kind: 'choice',
    options: [{ value: 'true', label: 'Fell due before billing began' }],
  },
]

const FORMS = { plan: PlanChoiceForm, pricing: PricingForm, day: DueDayForm }

/** What each company subscribes to, on which terms, and when it pays next. */
export default function CompanySubscriptionList() {
  const [edited, edit] = useState<{ form: keyof typeof FORMS; subscription: CompanySubscription } | null>(
    null,
  )
  const confirming = useSave(confirmPayment, {
    success: (isNew) =>
      isNew ? 'Payment confirmed & subscription activated' : 'This was paid before. Nothing was changed.',
    refresh: ['company_subscriptions', 'subscription_papers', 'open_failed_charges'],
  })
  const Form = edited && FORMS[edited.form]
  return (
    <>
      <BillingStart />
      <DataTable
        label="Tenant Subscriptions"
        name="companies"
        source={companySubscriptions}
        columns={COLUMNS}
        filters={FILTERS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        searchPlaceholder="Search client, plan or status…"
        onRowClick={(subscription) => edit({ form: 'pricing', subscription })}
        rowButtons={['Confirm Payment', 'Change Plan', 'Pricing']}
        rowMenu={(subscription) => [
          isUnpaid(subscription) && {
            label: 'Confirm Payment',
            inRow: true,
            onSelect: () => confirming.mutate(subscription),
          },
          { label: 'Change Plan', inRow: true, onSelect: () => edit({ form: 'plan', subscription }) },
          { label: 'Pricing', inRow: true, onSelect: () => edit({ form: 'pricing', subscription }) },
          { label: 'Edit next billing date', onSelect: () => edit({ form: 'day', subscription }) },
        ]}
        empty={{ title: 'No tenant subscriptions' }}
      />
      <FormDialog open={edited !== null} onClose={() => edit(null)}>
        {edited && Form && <Form subscription={edited.subscription} />}
      </FormDialog>
    </>
  )
}
