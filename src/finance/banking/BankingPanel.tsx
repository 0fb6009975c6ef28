import { useQuery } from '@tanstack/react-query'
import { Landmark, Upload } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { Select } from '@/ui/fields/Select'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { FormDialog } from '@/ui/record/FormDialog'
import { useAddress } from '@/ui/useAddress'
import type { BookProps } from '../ledger/books'
import { BankAccountForm } from './BankAccountForm'
import { BankRules } from './BankRules'
import { BankTransactions } from './BankTransactions'
import { type BankAccount, bankAccountsOf, rulesOf } from './banking'
import { SettlementForm } from './SettlementForm'
import { StatementImport } from './StatementImport'

type Opened = 'import' | 'settlement' | 'new account' | 'account'

/** What the banks say that a book's accounts hold, and what the books say of it. */
export default function BankingPanel({ bookId }: BookProps) {
  const [params, change] = useAddress()
  const [opened, open] = useState<Opened | null>(null)
  const { data: banks, error, refetch } = useQuery(bankAccountsOf(bookId))
  const { data: rules } = useQuery(rulesOf(bookId))
  const bank = banks?.find(({ id }) => id === params.get('bank')) ?? banks?.[0]

  const choose = (id: string) => change((now) => now.set('bank', id))

  if (!banks) {
    return error ? (
      <LoadError what="The bank accounts" error={error} onRetry={refetch} />
    ) : (
      <Skeleton className="h-96" />
    )
  }
  if (opened === 'import' && bank) {
    return <StatementImport key={bank.id} bank={bank} onClose={() => open(null)} />
  }
  return (
    <div className="grid grid-cols-1 gap-5">
      <div className="flex flex-wrap items-center gap-2">
        {bank && (
          <Select
            aria-label="Bank account"
            placeholder="Select bank account"
            className="w-72 max-sm:w-full"
            options={banks.map(({ id, name, bank_name }) => ({
              value: id,
              label: [name, bank_name].filter(Boolean).join(' — '),
            }))}
            value={bank.id}
            onValueChange={choose}
          />
        )}
        <div className="flex flex-wrap gap-2 sm:ml-auto">
          {bank && (
            <>
              <Button variant="outline" onClick={() => open('account')}>
                Edit
              </Button>
              <Button variant="outline" onClick={() => open('settlement')}>
                Record Settlement
              </Button>
            </>
          )}
          <Button variant="outline" onClick={() => open('new account')}>
            Add Bank Account
          </Button>
          {bank && (
            <Button onClick={() => open('import')}>
              <Upload />
              Import CSV
            </Button>
          )}
        </div>
      </div>
      <TabbedSections
        tabs={[
          {
            value: 'transactions',
            label: 'Transactions',
            content: bank ? (
              <BankTransactions key={bank.id} bookId={bookId} bank={bank} onLink={() => open('account')} />
            ) : (
              <EmptyState
                icon={Landmark}
                title="No bank account yet"
                description="Add the accounts of this book, and import their statements."
              />
            ),
          },
          {
            value: 'rules',
            label: 'Rules',
            badge: rules?.length,
            content: <BankRules bookId={bookId} />,
          },
        ]}
      />
      <FormDialog
        open={opened === 'account' || opened === 'new account'}
        onClose={() => open(null)}
        refresh={['bank_accounts', 'bank_transactions']}
        onSaved={(id, isNew) => {
          if (isNew) choose(id)
          open(null)
        }}
      >
        <BankAccountForm bookId={bookId} bank={opened === 'account' ? (bank as BankAccount) : null} />
      </FormDialog>
      <FormDialog open={opened === 'settlement'} onClose={() => open(null)}>
        <SettlementForm bookId={bookId} bankId={bank?.id} />
      </FormDialog>
    </div>
  )
}
