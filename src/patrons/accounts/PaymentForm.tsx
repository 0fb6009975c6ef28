import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { storesOf } from '@/finance/books/newBook'
import { isNoReply } from '@/shared/failures/failures'
import { money } from '@/shared/officeText'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { LoadError } from '@/ui/page/LoadError'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { PAYMENT_METHODS, paymentSchema, recordPayment } from './accounts'

/** Of one visit people pay several accounts in the same way. */
let lastMethod = 'cash'

export function PaymentForm({ accountId, tenantId }: { accountId: string; tenantId: string }) {
  const [isUnanswered, setUnanswered] = useState(false)
  const stores = useQuery(storesOf(tenantId))
  const hasSeveralBooks = new Set(stores.data?.map(({ book_id }) => book_id).filter(Boolean)).size > 1
  const form = useRecordForm({
    schema: paymentSchema,
    record: { method: lastMethod },
    save: (change) =>
      recordPayment(accountId)(change).catch((error) => {
        setUnanswered(isNoReply(error))
        throw error
      }),
    success: (_, { values }) => `Payment of ${money(values.amount)} recorded`,
    refresh: ['house_accounts', 'patron_account_transactions', 'journal_entries', 'accounts'],
    onSaved({ unposted }, { values }) {
      lastMethod = values.method
      if (unposted) {
        notify.warning('The payment stands, but the books could not take it', { description: unposted })
      }
    },
  })
  const { control, watch } = form
  return (
    <RecordForm
      form={form}
      title="Record Payment"
      saveLabel="Record Payment"
      savingLabel="Recording…"
      incomplete={!((watch('amount') ?? 0) > 0) || !stores.data || (hasSeveralBooks && !watch('branch_id'))}
    >
      <fieldset disabled={isUnanswered} className="grid grid-cols-1 gap-4">
        <div className="grid gap-4 sm:grid-cols-2">
          <FormField control={control} name="amount" label="Amount" required>
            {(field) => <NumberField {...field} min={0} prefix="R" placeholder="0.00" />}
          </FormField>
          <FormField control={control} name="method" label="Method">
            {(field) => <Select {...field} options={PAYMENT_METHODS} />}
          </FormField>
        </div>
        <FormField control={control} name="reference" label="Reference">
          {(field) => <Input {...field} autoComplete="off" placeholder="e.g. EFT ref number" />}
        </FormField>
        {hasSeveralBooks && (
          <FormField
            control={control}
            name="branch_id"
            label="Store that was paid"
            hint="Each store has its own books."
            required
          >
            {(field) => (
              <SearchSelect
                {...field}
                placeholder="Select store…"
                options={(stores.data ?? []).map(({ id, name }) => ({ value: id, label: name }))}
              />
            )}
          </FormField>
        )}
        {stores.error && !stores.data && (
          <LoadError what="The stores" error={stores.error} onRetry={stores.refetch} />
        )}
      </fieldset>
      {isUnanswered && (
        <Alert variant="destructive">
          No answer came, so the payment may have been recorded. Press “Record Payment” again: it counts once.
        </Alert>
      )}
    </RecordForm>
  )
}
