/*
 * Shows the form with which a user submits an expense claim for a book. `useRecordForm` holds the
 * values, checks them against the schema and saves them through `submitExpenseClaim`; the fields
 * are bound to it by name through `control`. Accounts and tax codes are read for the book,
 * suppliers for the tenant.
 */
import { useQuery } from '@tanstack/react-query'
import { sastDateString } from '@/shared/tradingDay'
import { SupplierSelect } from '@/suppliers/SupplierSelect'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { taxCodesOf } from '../journals/lineTags'
import type { BookProps } from '../ledger/books'
import { ExpenseAccountSelect } from './ExpenseAccountSelect'
import { expenseClaimSchema, submitExpenseClaim } from './expenseClaims'

export function ExpenseClaimForm({ bookId, tenantId }: BookProps) {
  // A new claim starts with today's date in South Africa, no VAT and the code `STD`. The names
  // here and in the fields below must match those of `expenseClaimSchema`. Other fields have no
  // starting value here. `refresh` names the data that a saved claim makes out of date.
  const form = useRecordForm({
    schema: expenseClaimSchema,
    record: { expense_date: sastDateString(), vat_amount: 0, tax_code: 'STD' },
    save: submitExpenseClaim(bookId),
    success: 'Expense claim submitted',
    failure: 'Error',
    refresh: ['expense_claims'],
  })
  const { control } = form
  // Until the codes are read the select has no options, and `STD` finds its label only if the book
  // has that code. Choosing a code doesn't fill in the VAT here: amount, VAT and code are entered
  // separately, and the amount includes the VAT.
  const { data: taxCodes = [] } = useQuery(taxCodesOf(bookId))
  return (
    <RecordForm form={form} title="Submit Expense Claim" saveLabel="Submit Claim">
      <FormField control={control} name="description" label="Description">
        {(field) => <Input {...field} autoComplete="off" placeholder="What was this expense for?" />}
      </FormField>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="expense_date" label="Date" required>
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="amount" label="Amount (R)" hint="With VAT">
          {(field) => <NumberField {...field} min={0} prefix="R" placeholder="0.00" />}
        </FormField>
        <FormField control={control} name="vat_amount" label="VAT Amount (R)">
          {(field) => <NumberField {...field} min={0} prefix="R" />}
        </FormField>
        <FormField control={control} name="tax_code" label="Tax Code">
          {(field) => (
            <Select
              {...field}
              options={taxCodes.map(({ code, rate }) => ({ value: code, label: `${code} (${rate}%)` }))}
            />
          )}
        </FormField>
      </div>
      <FormField
        control={control}
        name="account_id"
        label="Expense Account"
        hint="Without one, nothing is posted when the claim is approved."
      >
        {(field) => <ExpenseAccountSelect {...field} bookId={bookId} />}
      </FormField>
      <FormField control={control} name="supplier_id" label="Supplier (optional)">
        {(field) => <SupplierSelect {...field} tenantId={tenantId} none="None" />}
      </FormField>
      <FormField control={control} name="receipt_url" label="Receipt URL">
        {(field) => <Input {...field} type="url" autoComplete="off" placeholder="https://..." />}
      </FormField>
    </RecordForm>
  )
}
