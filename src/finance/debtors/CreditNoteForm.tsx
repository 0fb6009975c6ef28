import { useQuery } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { ClientSelect } from '@/sales-documents/clients/ClientSelect'
import { creditOfInvoice } from '@/sales-documents/invoices/invoices'
import { FormDocumentLines } from '@/sales-documents/lines/DocumentLineEditor'
import { type DocumentLine, newDocumentLine, writtenLines } from '@/sales-documents/lines/documentLines'
import { money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { DateField } from '@/ui/fields/DateField'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { isSame } from '@/ui/record/formValues'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { type CreditedInvoice, createCreditNote, creditableInvoicesOf, creditNoteSchema } from './creditNotes'

interface CreditNoteFormProps {
  bookId: string
  /** Of which something is given back, with its lines. */
  invoice?: CreditedInvoice
}

export function CreditNoteForm({ bookId, invoice }: CreditNoteFormProps) {
  const { context: place } = usePortalContext()
  const { user } = useAuth()
  const [record] = useState(() => ({
    lines: [newDocumentLine()],
    ...invoice,
    credit_date: sastDateString(),
  }))
  const form = useRecordForm({
    schema: creditNoteSchema,
    record,
    save: createCreditNote({ bookId, place, userId: user?.id }),
    success: { title: 'Credit note created', description: 'It counts once it is posted under Credit Notes.' },
    failure: 'Failed',
    refresh: ['credit_notes'],
  })
  const { control } = form
  const clientId = form.watch('customer_id') ?? ''
  const { data: invoices = [] } = useQuery(creditableInvoicesOf(bookId, clientId))
  const lines = form.watch('lines') as DocumentLine[]
  /** Lines that came from an invoice, and that another one may replace as long as nobody has touched them. */
  const filled = useRef(invoice?.lines)
  const { mutate: fill } = useSave(creditOfInvoice, {
    onSaved(credited) {
      filled.current = credited
      form.setValue('lines', credited)
    },
  })
  return (
    <RecordForm form={form} title="New Credit Note" saveLabel="Create Credit Note" savingLabel="Creating…">
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
        <FormField control={control} name="customer_id" label="Customer" required>
          {({ onValueChange, ...field }) => (
            <ClientSelect
              {...field}
              tenantId={place.tenantId ?? ''}
              placeholder="Select customer"
              onValueChange={(chosen) => {
                onValueChange(chosen)
                form.setValue('original_invoice_id', '')
              }}
            />
          )}
        </FormField>
        <FormField control={control} name="credit_date" label="Date" required>
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="original_invoice_id" label="Original Invoice (optional)">
          {({ onValueChange, ...field }) => (
            <SearchSelect
              {...field}
              onValueChange={(chosen) => {
                onValueChange(chosen)
                if (chosen && (writtenLines(lines).length === 0 || isSame(lines, filled.current)))
                  fill(chosen)
              }}
              placeholder={clientId ? 'Select invoice' : 'Select a customer first'}
              options={[
                { value: '', label: 'None' },
                ...invoices.map(({ id, invoice_number, total_amount }) => ({
                  value: id,
                  label: `${invoice_number} — ${money(total_amount)}`,
                })),
              ]}
            />
          )}
        </FormField>
        <FormField control={control} name="notes" label="Notes">
          {(field) => <Input {...field} />}
        </FormField>
      </div>
      {/* Stock belongs to a branch. */}
      {place.branchId ? (
        <FormSwitch
          control={control}
          name="goods_came_back"
          label="Goods came back"
          hint={`They are in the stock of ${place.branchName} again once the credit note is posted.`}
        />
      ) : (
        <p className="text-muted-foreground">
          If goods came back, open the branch that has them and write the credit note there.
        </p>
      )}
      <FormDocumentLines
        control={control}
        name="lines"
        tenantId={place.tenantId ?? ''}
        branchId={place.branchId}
        allowSerials={form.watch('goods_came_back') && clientId !== ''}
        returnedBy={clientId}
        showTopAddButtons={false}
      />
    </RecordForm>
  )
}
