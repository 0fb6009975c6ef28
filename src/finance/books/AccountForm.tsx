/*
 * Shows one form for both adding an account to a book and editing one, told apart by whether an
 * account is passed in. That choice sets the starting values, the title, the label of the button
 * and the message after saving.
 */
import { saveRow } from '@/core/writes'
import { FormCheckbox, FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { type Account, accountLabel } from '../ledger/accounts'
import { ACCOUNT_TYPES, accountSchema, parentsFor } from './chart'

interface AccountFormProps {
  bookId: string
  accounts: readonly Account[]
  /**
   * Null for a new account.
   */
  account: Account | null
}

export function AccountForm({ bookId, accounts, account }: AccountFormProps) {
  // A new account starts as an asset. The form has no field for the book, so its id is handed to
  // saveRow beside what the user fills in. The accounts are refreshed afterwards, so that lists
  // built on them show the change.
  const form = useRecordForm({
    schema: accountSchema,
    record: account ?? { account_type: 'asset' },
    save: saveRow('accounts', { book_id: bookId }),
    success: account ? 'Account updated' : 'Account created',
    failure: 'Error',
    refresh: ['accounts'],
  })
  const { control } = form
  // The parents on offer depend on the account being edited, whose id goes to parentsFor; for a
  // new one that id is undefined. The option with an empty value comes first and stands for an
  // account at the root.
  return (
    <RecordForm
      form={form}
      title={account ? 'Edit Account' : 'Add Account'}
      saveLabel={account ? 'Update' : 'Create'}
    >
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="account_code" label="Code" required>
          {(field) => <Input {...field} autoComplete="off" placeholder="e.g. 1010" />}
        </FormField>
        <FormField control={control} name="name" label="Name" required>
          {(field) => <Input {...field} autoComplete="off" placeholder="e.g. Bank Account" />}
        </FormField>
        <FormField control={control} name="account_type" label="Type">
          {(field) => <Select {...field} options={ACCOUNT_TYPES} />}
        </FormField>
        <FormField control={control} name="sub_type" label="Sub-Type">
          {(field) => <Input {...field} autoComplete="off" placeholder="e.g. bank, header, opex" />}
        </FormField>
      </div>
      <FormField control={control} name="parent_id" label="Parent Account">
        {(field) => (
          <SearchSelect
            {...field}
            options={[
              { value: '', label: 'None (root)' },
              ...parentsFor(accounts, account?.id).map((parent) => ({
                value: parent.id,
                label: accountLabel(parent),
              })),
            ]}
          />
        )}
      </FormField>
      <FormCheckbox control={control} name="is_vat_account" label="VAT Account" />
    </RecordForm>
  )
}
