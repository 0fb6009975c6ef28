import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { PartialPlace } from '@/core/place'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { ClientSelect } from '../clients/ClientSelect'
import { clientsQuery } from '../clients/clients'
import { QuickClientForm } from '../invoices/QuickClientForm'
import { FormDocumentLines } from '../lines/DocumentLineEditor'
import { newDocumentLine } from '../lines/documentLines'
import { createSalesOrder, type OrderCopy, orderSchema } from './salesOrders'

/** `copy` is what an earlier order had. */
export function SalesOrderForm({ place, copy }: { place: PartialPlace; copy?: OrderCopy }) {
  const tenantId = place.tenantId ?? ''
  const { data: clients = [] } = useQuery(clientsQuery(tenantId))
  const [record] = useState(() => copy ?? { lines: [newDocumentLine()] })
  const form = useRecordForm({
    schema: orderSchema,
    record,
    save: createSalesOrder(place),
    success: ({ order_number }) => ({ title: 'Sales order created', description: order_number }),
    failure: 'Could not create sales order',
    refresh: ['sales_order_list'],
  })
  const { control } = form
  const clientId = form.watch('client_id')
  const [newClientName, nameNewClient] = useState<string | null>(null)
  return (
    <RecordForm form={form} title="New Sales Order" saveLabel="Create" savingLabel="Creating...">
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="client_id" label="Client" required>
          {(field) => (
            <ClientSelect
              {...field}
              tenantId={tenantId}
              withInactive
              placeholder="Select a client…"
              onCreate={nameNewClient}
            />
          )}
        </FormField>
        <FormField control={control} name="required_date" label="Required date">
          {(field) => <DateField {...field} />}
        </FormField>
      </div>
      <FormDocumentLines
        control={control}
        name="lines"
        tenantId={tenantId}
        branchId={place.branchId}
        priceLevelId={clients.find(({ id }) => id === clientId)?.price_level_id}
        allowSerials
        showTopAddButtons={false}
      />
      <FormField control={control} name="notes" label="Notes">
        {(field) => <Textarea {...field} rows={2} />}
      </FormField>
      <QuickClientForm
        name={newClientName}
        place={place}
        onClose={() => nameNewClient(null)}
        onCreated={(id) => form.setValue('client_id', id, { shouldDirty: true, shouldValidate: true })}
      />
    </RecordForm>
  )
}
