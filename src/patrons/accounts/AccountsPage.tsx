import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { LookupField } from '@/ui/fields/LookupField'
import { State } from '@/ui/figures/State'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { Account } from './Account'
import {
  ACCOUNT_STATES,
  accountSchema,
  accountsOf,
  findMembers,
  type HouseAccount,
  NEW_ACCOUNT,
  openAccount,
} from './accounts'
import { TermsFields } from './TermsFields'

const COLUMNS: DataColumn<HouseAccount>[] = [
  { key: 'account_number', header: 'Account #', width: 150, searchable: true, sortable: false },
  {
    key: 'patron_name',
    header: 'Patron',
    searchable: true,
    sortable: false,
    cell: ({ patron_name }) => patron_name || '—',
  },
  {
    key: 'patron_phone',
    header: 'Phone',
    width: 140,
    searchable: 'phone',
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ patron_phone }) => patron_phone || '—',
  },
  {
    key: 'balance',
    header: 'Balance',
    width: 130,
    numeric: true,
    sortable: false,
    cell: ({ balance }) => money(balance),
  },
  {
    key: 'credit_limit',
    header: 'Credit Limit',
    width: 130,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ credit_limit }) => money(credit_limit),
  },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    hideOnPhone: true,
    sortable: false,
    cell: ({ status }) => <State>{ACCOUNT_STATES[status] ?? status}</State>,
  },
  {
    key: 'payment_terms_days',
    header: 'Terms',
    width: 80,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ payment_terms_days }) => `${payment_terms_days}d`,
  },
]

const STATES = Object.entries(ACCOUNT_STATES).map(([value, label]) => ({ value, label }))

/** What members owe their company, and what they pay. */
export default function AccountsPage() {
  const { tenantId } = usePortalContext().context
  const { id } = useOpenRecord()
  if (!tenantId) return null
  return id ? <Account tenantId={tenantId} /> : <AccountList tenantId={tenantId} />
}

function AccountList({ tenantId }: { tenantId: string }) {
  const { open } = useOpenRecord()
  const [isOpening, setOpening] = useState(false)
  return (
    <>
      <DataTable
        title="Patron Accounts"
        source={useMemo(() => accountsOf(tenantId), [tenantId])}
        columns={COLUMNS}
        filters={[{ kind: 'choice', key: 'status', label: 'Status', options: STATES }]}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={({ id }) => open(id)}
        file={false}
        actions={
          <Button onClick={() => setOpening(true)}>
            <Plus />
            Open Account
          </Button>
        }
        empty={{
          title: 'No patron accounts yet',
          description: 'Open a credit account for a patron to start charging sales to their account.',
          action: { label: 'Open First Account', onClick: () => setOpening(true) },
        }}
      />
      <FormDialog open={isOpening} onClose={() => setOpening(false)} refresh={['house_accounts']}>
        <OpenAccountForm tenantId={tenantId} />
      </FormDialog>
    </>
  )
}

function OpenAccountForm({ tenantId }: { tenantId: string }) {
  const [member, setMember] = useState('')
  const form = useRecordForm({
    schema: accountSchema,
    record: NEW_ACCOUNT,
    save: openAccount(tenantId),
    success: 'Account opened',
  })
  const { control, watch } = form
  return (
    <RecordForm
      form={form}
      title="Open Patron Account"
      saveLabel="Open Account"
      incomplete={!watch('patron_id')}
    >
      <FormField control={control} name="patron_id" label="Patron" required>
        {({ value, onValueChange, ...field }) => (
          <LookupField
            {...field}
            shown={value ? member : ''}
            placeholder="Select patron..."
            queryKey={['patrons', 'for-account', tenantId]}
            search={(text) => findMembers(tenantId, text)}
            nothingFound="No patron found"
            onChoose={(chosen) => {
              setMember(chosen?.label ?? '')
              onValueChange(chosen?.value ?? '')
            }}
          />
        )}
      </FormField>
      <TermsFields control={control} />
    </RecordForm>
  )
}
