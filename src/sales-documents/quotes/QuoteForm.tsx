import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { PartialPlace } from '@/core/place'
import { useAuth } from '@/core/session/AuthProvider'
import { money } from '@/shared/officeText'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { ClientSelect } from '../clients/ClientSelect'
import { type Client, clientsQuery } from '../clients/clients'
import { FormDocumentLines } from '../lines/DocumentLineEditor'
import { newDocumentLine } from '../lines/documentLines'
import { createQuote, type QuoteCopy, quoteSchema } from './quotes'

/** `copy` is what an earlier quote had. */
export function QuoteForm({ place, copy }: { place: PartialPlace; copy?: QuoteCopy }) {
  const tenantId = place.tenantId ?? ''
  const { user } = useAuth()
  const { data: clients = [] } = useQuery(clientsQuery(tenantId))
  const [record] = useState(() => copy ?? { lines: [newDocumentLine()] })
  const clientOf = (clientId: string) => clients.find(({ id }) => id === clientId)
  const form = useRecordForm({
    schema: quoteSchema,
    record,
    save: (change) => createQuote(change, place, clientOf(change.values.client_id), user?.id),
    success: ({ quote_number }) => `Quote ${quote_number} created`,
  })
  const { control } = form
  const client = clientOf(form.watch('client_id'))
  return (
    <RecordForm form={form} title="New Quote" saveLabel="Create Quote" savingLabel="Creating...">
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="client_id" label="Client">
          {(field) => <ClientSelect {...field} tenantId={tenantId} />}
        </FormField>
        <FormField control={control} name="valid_until" label="Valid Until">
          {(field) => <DateField {...field} />}
        </FormField>
      </div>
      {client ? (
        <ClientFacts client={client} />
      ) : (
        <div className="grid gap-4 sm:grid-cols-3">
          <FormField control={control} name="customer_name" label="Or enter name" required>
            {(field) => <Input {...field} autoComplete="off" />}
          </FormField>
          <FormField control={control} name="customer_email" label="Email">
            {(field) => <Input {...field} type="email" autoComplete="off" />}
          </FormField>
          <FormField control={control} name="customer_phone" label="Phone">
            {(field) => <Input {...field} type="tel" autoComplete="off" />}
          </FormField>
        </div>
      )}
      <FormField control={control} name="notes" label="Notes">
        {(field) => <Textarea {...field} rows={2} />}
      </FormField>
      <FormDocumentLines
        control={control}
        name="lines"
        tenantId={tenantId}
        branchId={place.branchId}
        priceLevelId={client?.price_level_id}
        showTopAddButtons={false}
      />
    </RecordForm>
  )
}

function ClientFacts({ client }: { client: Client }) {
  const { name, client_code, vat_number, email, phone, credit_limit } = client
  const facts = [
    { label: 'Bill To', values: [name, client_code, vat_number && `VAT: ${vat_number}`] },
    { label: 'Contact', values: email || phone ? [email, phone] : ['—'] },
    { label: 'Credit Limit', values: [money(credit_limit ?? 0)] },
  ]
  return (
    <dl className="grid gap-x-8 gap-y-3 border-y py-3 sm:grid-cols-3">
      {facts.map(({ label, values }) => (
        <div key={label}>
          <dt className="text-muted-foreground text-xs">{label}</dt>
          {values.filter(Boolean).map((value) => (
            <dd key={value} className="wrap-anywhere">
              {value}
            </dd>
          ))}
        </div>
      ))}
    </dl>
  )
}
