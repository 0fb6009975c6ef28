import { useMemo, useState } from 'react'
import { saveRow } from '@/core/writes'
import { tabPath } from '@/frame/tabs/officePage'
import { dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { PageHeader } from '@/ui/page/PageHeader'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { AccountStatement } from './AccountStatement'
import {
  ACCOUNT_STATES,
  type AccountMovement,
  closeAccount,
  type HouseAccount,
  movementsOf,
  readAccount,
  setStatus,
  termsSchema,
} from './accounts'
import { PaymentForm } from './PaymentForm'
import { TermsFields } from './TermsFields'

const LIST = { to: tabPath('accounts'), label: 'Patron Accounts' }

export function Account({ tenantId }: { tenantId: string }) {
  return (
    <RecordPage back={LIST} name="account" queryKey={['house_accounts', tenantId]} read={readAccount}>
      {(account) => account && <OneAccount account={account} />}
    </RecordPage>
  )
}

const TYPES: Record<string, string> = { charge: 'Charge', payment: 'Payment' }

const COLUMNS: DataColumn<AccountMovement>[] = [
  { key: 'created_at', header: 'Date', width: 170, cell: ({ created_at }) => dateTime(created_at) },
  {
    key: 'transaction_type',
    header: 'Type',
    width: 100,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ transaction_type }) => <State>{TYPES[transaction_type] ?? transaction_type}</State>,
  },
  { key: 'description', header: 'Description', searchable: true, sortable: false, hideOnPhone: true },
  {
    key: 'reference',
    header: 'Reference',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ reference }) => reference || '—',
  },
  {
    key: 'debit',
    header: 'Debit',
    width: 105,
    numeric: true,
    sortable: false,
    cell: ({ amount }) => amount > 0 && money(amount),
  },
  {
    key: 'credit',
    header: 'Credit',
    width: 105,
    numeric: true,
    sortable: false,
    cell: ({ amount }) => amount < 0 && money(-amount),
  },
  {
    key: 'balance_after',
    header: 'Balance',
    width: 120,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ balance_after }) => money(balance_after),
  },
]

function OneAccount({ account }: { account: HouseAccount }) {
  const { id, account_number, balance, credit_limit, status, patron_name, customer_id } = account
  const [opened, open] = useState<'payment' | 'statement' | 'terms' | null>(null)
  const isActive = status === 'active'
  return (
    <>
      <PageHeader
        back={LIST}
        title={`Account: ${account_number ?? '—'}`}
        subtitle={patron_name || 'Patron'}
        className="gap-y-2 max-md:flex-wrap"
        actions={
          <>
            <Button variant="outline" onClick={() => open('statement')}>
              Statement
            </Button>
            <Button variant="outline" onClick={() => open('terms')}>
              Change Terms
            </Button>
            <StatusButtons account={account} />
            <Button onClick={() => open('payment')}>Record Payment</Button>
          </>
        }
      />
      <StatRow>
        <StatCard
          label="Balance Owing"
          value={money(balance)}
          sub={balance < 0 ? 'In the patron’s favour' : `Due within ${account.payment_terms_days} days`}
        />
        <StatCard label="Credit Limit" value={money(credit_limit)} sub="Agreed with the patron" />
        <StatCard
          label="Available Credit"
          value={money(Math.max(0, credit_limit - balance))}
          sub={isActive ? 'Can still be sold on account' : 'Nothing is sold on account now'}
        />
        <StatCard
          label="Status"
          value={ACCOUNT_STATES[status] ?? status}
          sub={isActive ? 'Tills sell on account' : 'Tills refuse the account'}
        />
      </StatRow>
      <DataTable
        label="Transaction History"
        name="movements"
        source={useMemo(() => movementsOf(id), [id])}
        columns={COLUMNS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        empty={{ title: 'No transactions yet' }}
      />
      <FormDialog open={opened === 'payment'} onClose={() => open(null)}>
        <PaymentForm accountId={id} tenantId={customer_id} />
      </FormDialog>
      <FormDialog open={opened === 'terms'} onClose={() => open(null)}>
        <TermsForm account={account} />
      </FormDialog>
      {opened === 'statement' && <AccountStatement accountId={id} onClose={() => open(null)} />}
    </>
  )
}

function TermsForm({ account }: { account: HouseAccount }) {
  const form = useRecordForm({
    schema: termsSchema,
    record: account,
    save: saveRow('patron_accounts'),
    refresh: ['house_accounts'],
  })
  return (
    <RecordForm form={form} title="Change Terms">
      <TermsFields control={form.control} />
    </RecordForm>
  )
}

function StatusButtons({ account }: { account: HouseAccount }) {
  const { account_number, balance, status } = account
  const next = status === 'active' ? 'suspended' : 'active'
  const change = useSave(() => setStatus(account, next), {
    success: `Account ${next}`,
    refresh: ['house_accounts'],
  })
  const { close: leave } = useOpenRecord()
  const close = useSave(() => closeAccount(account), {
    success: 'Account closed',
    refresh: ['house_accounts'],
    onSaved: leave,
  })

  async function askToClose() {
    const isAgreed = await confirm({
      title: `Close ${account_number}?`,
      consequence: 'Tills no longer sell on this account. It can be reactivated.',
      action: 'Close Account',
      destructive: true,
    })
    if (isAgreed) close.mutate()
  }

  const isBusy = change.isPending || close.isPending
  return (
    <>
      <Button variant="outline" disabled={isBusy} onClick={() => change.mutate()}>
        {status === 'active' ? 'Suspend' : 'Reactivate'}
      </Button>
      {balance <= 0 && status !== 'closed' && (
        <Button variant="outline" className="text-destructive" disabled={isBusy} onClick={askToClose}>
          Close Account
        </Button>
      )}
    </>
  )
}
