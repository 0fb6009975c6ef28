import { Plus } from 'lucide-react'
import { useState } from 'react'
import { day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import { PayNowButton, usePayNow } from '../payments/PayNowButton'
import { AgreementForm } from './AgreementForm'
import { type Agreement, agreements, CYCLES, switchAgreement } from './agreements'

const COLUMNS: DataColumn<Agreement>[] = [
  { key: 'client', header: 'Client', searchable: true, cell: ({ client }) => client ?? 'Unknown' },
  { key: 'plan_name', header: 'Plan', searchable: true, hideOnPhone: true },
  { key: 'billing_cycle', header: 'Cycle', width: 110, sortable: false, hideOnPhone: 'entirely' },
  {
    key: 'amount',
    header: 'Amount',
    width: 130,
    numeric: true,
    hideOnPhone: true,
    cell: ({ amount }) => money(amount),
  },
  {
    key: 'next_billing_date',
    header: 'Next Billing',
    width: 130,
    hideOnPhone: 'entirely',
    cell: ({ next_billing_date }) => day(next_billing_date),
  },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status }) => <State needs={status === 'suspended' ? 'soon' : undefined}>{status}</State>,
  },
  {
    key: 'payment',
    header: 'Payment',
    width: 145,
    sortable: false,
    csv: false,
    hideOnPhone: 'entirely',
    cell: ({ id, status }) => status === 'active' && <PayNowButton subscriptionId={id} />,
  },
]

const FILTERS: DataFilter<Agreement>[] = [
  {
    key: 'status',
    label: 'Status',
    kind: 'choice',
    options: ['active', 'cancelled', 'suspended'].map((value) => ({ value, label: value })),
  },
  { key: 'billing_cycle', label: 'Cycle', kind: 'choice', options: CYCLES },
]

/** What was agreed with clients by hand. */
export default function AgreementList() {
  const [isAdding, setAdding] = useState(false)
  const switching = useSave(switchAgreement, {
    success: 'Subscription updated',
    refresh: ['client_agreements'],
  })
  const paying = usePayNow()
  const isPhone = useMediaQuery(PHONE)
  return (
    <>
      <DataTable
        label="Platform Subscriptions"
        name="agreements"
        source={agreements}
        columns={COLUMNS}
        filters={FILTERS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        searchPlaceholder="Search client or plan…"
        rowButtons={['Reactivate']}
        rowMenu={(agreement) => [
          isPhone &&
            agreement.status === 'active' && {
              label: 'Pay Now',
              disabled: paying.isPending || paying.isSuccess,
              onSelect: () => paying.mutate(agreement.id),
            },
          agreement.status === 'active' && {
            label: 'Cancel',
            inRow: true,
            destructive: true,
            onSelect: () => switching.mutate(agreement),
          },
          agreement.status === 'cancelled' && {
            label: 'Reactivate',
            inRow: true,
            onSelect: () => switching.mutate(agreement),
          },
        ]}
        actions={
          <Button size="sm" onClick={() => setAdding(true)}>
            <Plus />
            Add Subscription
          </Button>
        }
        empty={{ title: 'No subscriptions' }}
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)}>
        <AgreementForm />
      </FormDialog>
    </>
  )
}
