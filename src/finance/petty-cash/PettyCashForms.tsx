import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { ExpenseAccountSelect } from '../expenses/ExpenseAccountSelect'
import {
  boxSchema,
  createPettyCashAccount,
  MOVEMENT_TYPES,
  movementSchema,
  type PettyCashBox,
  recordPettyCashTransaction,
} from './pettyCash'

const REFRESH = ['petty_cash_accounts', 'petty_cash_transactions', 'journal_entries', 'accounts']

export function NewBoxForm({ bookId }: { bookId: string }) {
  const form = useRecordForm({
    schema: boxSchema,
    record: {},
    save: createPettyCashAccount(bookId),
    success: 'Petty cash account created',
    failure: 'Error',
    refresh: REFRESH,
  })
  const { control, watch } = form
  return (
    <RecordForm
      form={form}
      title="Create Petty Cash Account"
      saveLabel="Create"
      incomplete={!watch('name').trim()}
    >
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. Store Petty Cash" />}
      </FormField>
      <FormField
        control={control}
        name="float_amount"
        label="Float Amount (R)"
        hint="The books take it out of the bank."
      >
        {(field) => <NumberField {...field} min={0} prefix="R" />}
      </FormField>
    </RecordForm>
  )
}

export function MovementForm({ bookId, box }: { bookId: string; box: PettyCashBox }) {
  const form = useRecordForm({
    schema: movementSchema,
    record: { transaction_type: 'expense' },
    save: recordPettyCashTransaction(box.id),
    success: (_, { values }) => `Petty cash ${values.transaction_type} recorded`,
    failure: 'Error',
    refresh: REFRESH,
  })
  const { control, watch } = form
  const isExpense = watch('transaction_type') === 'expense'
  return (
    <RecordForm form={form} title="Record Petty Cash Transaction" subtitle={box.name} saveLabel="Record">
      <FormField
        control={control}
        name="transaction_type"
        label="Type"
        hint={isExpense ? undefined : 'Cash from the bank. What a till pays into the box is recorded there.'}
      >
        {(field) => <Select {...field} options={MOVEMENT_TYPES} />}
      </FormField>
      <FormField control={control} name="description" label="Description">
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField
          control={control}
          name="amount"
          label="Amount (R)"
          hint="Below zero it takes back what was recorded by mistake."
        >
          {(field) => <NumberField {...field} prefix="R" />}
        </FormField>
        <FormField control={control} name="receipt_number" label="Receipt #">
          {(field) => <Input {...field} autoComplete="off" />}
        </FormField>
      </div>
      {isExpense && (
        <FormField
          control={control}
          name="expense_account_id"
          label="Expense Account"
          hint="Without one it counts as a general expense."
        >
          {(field) => <ExpenseAccountSelect {...field} bookId={bookId} />}
        </FormField>
      )}
    </RecordForm>
  )
}
