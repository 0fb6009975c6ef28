import { useQuery } from '@tanstack/react-query'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { accountOptions, postingAccountsOf } from '../ledger/accounts'
import { type BankAccount, bankAccountSchema, bankAccountsOf, figuresOf, saveBankAccount } from './banking'

export function BankAccountForm({ bookId, bank }: { bookId: string; bank: BankAccount | null }) {
  const { data: accounts = [] } = useQuery(postingAccountsOf(bookId))
  const { data: banks = [] } = useQuery(bankAccountsOf(bookId))
  const { data: figures } = useQuery({ ...figuresOf(bank?.id ?? ''), enabled: bank !== null })
  // What its lines were matched with stands on the linked account, and on no other.
  const isReconciled = figures !== undefined && figures.lines > figures.pending
  // On one account of the ledger, two of the bank would never agree with it.
  const taken = new Set(banks.map(({ linked_gl_account_id }) => linked_gl_account_id))
  const free = accounts.filter(
    ({ id, sub_type }) => sub_type === 'bank' && (!taken.has(id) || id === bank?.linked_gl_account_id),
  )
  const form = useRecordForm({
    schema: bankAccountSchema,
    record: bank ?? {},
    save: saveBankAccount(bookId),
    success: bank ? 'Bank account saved' : 'Bank account created',
    failure: 'Error',
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title={bank ? 'Edit Bank Account' : 'Add Bank Account'}
      saveLabel={bank ? 'Save' : 'Create'}
    >
      <FormField control={control} name="name" label="Account Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. FNB Business" />}
      </FormField>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="account_number" label="Account Number">
          {(field) => <Input {...field} autoComplete="off" inputMode="numeric" />}
        </FormField>
        <FormField control={control} name="bank_name" label="Bank Name">
          {(field) => <Input {...field} autoComplete="off" placeholder="e.g. FNB" />}
        </FormField>
        <FormField control={control} name="branch_code" label="Branch Code">
          {(field) => <Input {...field} autoComplete="off" inputMode="numeric" />}
        </FormField>
        <FormField
          control={control}
          name="opening_balance"
          label="Opening Balance"
          hint="Before the first line of its statements"
        >
          {(field) => <NumberField {...field} prefix="R" />}
        </FormField>
      </div>
      <FormField
        control={control}
        name="linked_gl_account_id"
        label="Linked GL Account"
        hint={
          isReconciled
            ? 'Its lines are reconciled with this account, so it stays'
            : accounts.length > 0 && free.length === 0
              ? 'Every one has its bank account. Add another to the chart of accounts first, with the sub-type “bank”.'
              : 'Where the books keep this money'
        }
      >
        {(field) => (
          <Select
            {...field}
            disabled={isReconciled}
            placeholder="Select GL account"
            options={accountOptions(free)}
          />
        )}
      </FormField>
    </RecordForm>
  )
}
