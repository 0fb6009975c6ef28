import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { isNoReply } from '@/shared/failures/failures'
import { sastDateString } from '@/shared/tradingDay'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Alert } from '@/ui/page/Alert'
import { FormLines } from '@/ui/record/FormLines'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { storesOf } from '../books/newBook'
import type { BookProps } from '../ledger/books'
import { EMPTY_LINE, totalsOf } from './journalLines'
import { journalSchema, postJournal } from './journals'
import { LineTotals, useLineColumns } from './lineFields'
import { lineTagsOf } from './lineTags'

export function JournalForm({ bookId, tenantId }: BookProps) {
  const { branchId } = usePortalContext().context
  const { data: stores = [] } = useQuery(storesOf(tenantId))
  const { data: tags } = useQuery(lineTagsOf(bookId))
  const columns = useLineColumns(bookId, tags)
  /** It may have been posted. What is sent again has to be the same, and then stands once. */
  const [isUnanswered, setUnanswered] = useState(false)
  const form = useRecordForm({
    schema: journalSchema,
    record: { entry_date: sastDateString(), branch_id: branchId },
    save: (change) =>
      postJournal(bookId)(change).catch((error) => {
        setUnanswered(isNoReply(error))
        throw error
      }),
    success: (_, { values }) => ({
      title: 'Journal posted',
      description: `Entry posted with ${values.lines.length} lines`,
    }),
    failure: 'Error',
    refresh: ['journal_entries', 'accounts'],
  })
  const { control, watch } = form
  const lines = watch('lines')
  return (
    <RecordForm
      form={form}
      title="Create Journal Entry"
      saveLabel="Post Journal"
      incomplete={lines.length === 0 || totalsOf(lines).difference !== 0}
    >
      <fieldset disabled={isUnanswered} className="grid grid-cols-1 gap-4">
        <div className="grid gap-4 sm:grid-cols-4">
          <FormField control={control} name="entry_date" label="Date" required>
            {(field) => <DateField {...field} />}
          </FormField>
          <FormField control={control} name="reference" label="Reference">
            {(field) => <Input {...field} autoComplete="off" placeholder="INV-001" />}
          </FormField>
          <FormField control={control} name="description" label="Description">
            {(field) => <Input {...field} autoComplete="off" placeholder="Description" />}
          </FormField>
          <FormField control={control} name="branch_id" label="Store">
            {(field) => (
              <SearchSelect
                {...field}
                options={[
                  { value: '', label: 'None' },
                  ...stores
                    .filter(({ book_id }) => book_id === bookId)
                    .map(({ id, name }) => ({ value: id, label: name })),
                ]}
              />
            )}
          </FormField>
        </div>
        <FormLines control={control} name="lines" empty={EMPTY_LINE} columns={columns} />
        <LineTotals lines={lines} />
      </fieldset>
      {isUnanswered && (
        <Alert variant="destructive">
          No answer came, so the entry may have been posted. Press “Post Journal” again: it stands once.
        </Alert>
      )}
    </RecordForm>
  )
}
