import { saveRow } from '@/core/writes'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import type { LayoutPage } from './documentLayouts'

const REQUIRED = 'Name and book are required'

const schema = z.object({
  book_id: z.string().check(z.minLength(1, REQUIRED)),
  name: z.string().check(z.trim(), z.minLength(1, REQUIRED)),
  bank_name: z.string(),
  account_number: z.string(),
  branch_code: z.string(),
})

const save = saveRow('bank_accounts', { is_active: true })

interface AddBankAccountProps extends Pick<LayoutPage, 'books'> {
  open: boolean
  onClose: () => void
}

export function AddBankAccount({ open, onClose, books }: AddBankAccountProps) {
  return (
    <FormDialog open={open} onClose={onClose} refresh={['document_layouts']}>
      <AccountForm books={books} />
    </FormDialog>
  )
}

function AccountForm({ books }: Pick<LayoutPage, 'books'>) {
  const form = useRecordForm({ schema, record: {}, save, success: 'Bank account added' })
  const { control } = form
  return (
    <RecordForm form={form} title="Add bank account">
      <FormField control={control} name="book_id" label="Book" required>
        {(field) => (
          <Select
            {...field}
            placeholder="Select book"
            options={books.map(({ id, name }) => ({ value: id, label: name }))}
          />
        )}
      </FormField>
      <FormField control={control} name="name" label="Account name" required>
        {(field) => <Input {...field} />}
      </FormField>
      <FormField control={control} name="bank_name" label="Bank">
        {(field) => <Input {...field} />}
      </FormField>
      <FormField control={control} name="account_number" label="Account number">
        {(field) => <Input {...field} inputMode="numeric" />}
      </FormField>
      <FormField control={control} name="branch_code" label="Branch code">
        {(field) => <Input {...field} inputMode="numeric" />}
      </FormField>
    </RecordForm>
  )
}
