/*
 * Records what a processor paid out, entered by hand as gross, fee, day, store and reference.
 * Saving runs through recordAsked, which sends the settlement once and, if the books turn out to
 * have the amount already, asks the user before sending it again with insist. A reference that was
 * posted before is no error: the answer says so in already_posted, and just the message differs.
 */
import { useQuery } from '@tanstack/react-query'
import { money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { confirm } from '@/ui/layers/confirm'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { storesOfBook } from '../ledger/books'
import {
  AFTER_POSTING,
  bankAccountsOf,
  recordMerchantSettlement,
  SETTLED_TENDERS,
  settlementSchema,
} from './banking'

/** The bank was first: its line was posted to the same clearing account. */
const isBookedAlready = (error: unknown) => (error as { code?: string }).code === 'TL004'

/**
 * Takes the place of recordMerchantSettlement as the form's save. A second call is made after a
 * yes to the question and in no other case.
 */
const recordAsked: typeof recordMerchantSettlement = async (change) => {
  try {
    return await recordMerchantSettlement(change)
  } catch (error) {
    // The question is put for the code TL004 alone; on other errors the && stops before confirm.
    // The error's own message becomes the first sentence of the question.
    const isAnother =
      isBookedAlready(error) &&
      (await confirm({
        title: 'Is this another payment?',
        consequence: `${(error as Error).message}. Recorded too, the money would be in the books twice.`,
        action: 'Record it too',
      }))
    // The same change goes out again, now with insist set. After a no, the first error is thrown
    // on, so the form sees a failed save and not a success.
    if (isAnother) return recordMerchantSettlement(change, true)
    throw error
  }
}

/** What a card or wallet processor has paid out: the bank's line is matched with it. */
export function SettlementForm({ bookId, bankId }: { bookId: string; bankId: string | undefined }) {
  const { data: banks = [] } = useQuery(bankAccountsOf(bookId))
  const { data: stores = [] } = useQuery(storesOfBook(bookId))
  // The store is filled in where the book has exactly one. With several, or none loaded, it is the
  // empty string, which the Select lists as "No store" and which is sent as null.
  const form = useRecordForm({
    schema: settlementSchema,
    record: {
      ...{ bank_account_id: bankId, tender: 'card', day: sastDateString() },
      branch_id: stores.length === 1 ? stores[0]!.id : '',
    },
    save: (change) => recordAsked(change),
    // Spells the journal out from the values entered: a gross of 1000 with a fee of 28.50 on card
    // reads Bank 971.50 and Fees 28.50 against card clearing 1000. An empty fee counts as 0.
    success: ({ already_posted }, { values: { gross, fee, tender } }) =>
      already_posted
        ? { title: 'Already posted', description: 'A journal for this reference already exists.' }
        : {
            title: 'Settlement posted',
            description: `Dr Bank ${money(gross - (fee ?? 0))} + Dr Fees ${money(fee ?? 0)} / Cr ${tender} clearing ${money(gross)}`,
          },
    failure: 'Failed',
    refresh: AFTER_POSTING,
  })
  const { control, watch } = form
  // Watched so that the fee field's upper limit follows the gross as it is typed. An empty gross
  // sets no limit.
  const gross = watch('gross')
  return (
    <RecordForm form={form} title="Record Merchant Settlement" saveLabel="Post Settlement Journal">
      <p className="text-muted-foreground text-xs">
        Posts: Dr Bank (net) + Dr 5300 Merchant Fees / Cr tender clearing (gross). Idempotent on the
        reference.
      </p>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="tender" label="Tender">
          {(field) => <Select {...field} options={SETTLED_TENDERS} />}
        </FormField>
        <FormField control={control} name="day" label="Settlement Date" required>
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="gross" label="Gross Amount (R)" required>
          {(field) => <NumberField {...field} min={0} placeholder="0.00" />}
        </FormField>
        <FormField control={control} name="fee" label="Processor Fee (R)">
          {(field) => <NumberField {...field} min={0} max={gross ?? undefined} placeholder="0.00" />}
        </FormField>
        <FormField control={control} name="bank_account_id" label="Paid Into" required>
          {(field) => (
            <Select {...field} options={banks.map(({ id, name }) => ({ value: id, label: name }))} />
          )}
        </FormField>
        <FormField control={control} name="branch_id" label="Store" hint="Whose takings were paid out">
          {(field) => (
            <Select
              {...field}
              options={[
                { value: '', label: 'No store' },
                ...stores.map(({ id, name }) => ({ value: id, label: name })),
              ]}
            />
          )}
        </FormField>
      </div>
      <FormField control={control} name="reference" label="Settlement Reference" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. YOCO-BATCH-20260626" />}
      </FormField>
    </RecordForm>
  )
}
