import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { failureText, isNoReply } from '@/shared/failures/failures'
import { newId } from '@/shared/ids'
import { money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Textarea } from '@/ui/fields/Textarea'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { useSave } from '@/ui/record/useSave'
import { ClientSelect } from '../clients/ClientSelect'
import { type Client, clientsQuery } from '../clients/clients'
import { withinCredit } from '../credit/askForOverride'
import { DocumentLineEditor } from '../lines/DocumentLineEditor'
import { type DocumentLine, newDocumentLine, writtenLines } from '../lines/documentLines'
import { computeDocumentTotals } from '../lines/lineTotals'
import { DOCUMENT_TITLES } from '../paper/a4Document'
import { MailDocumentDialog } from '../paper/MailDocumentDialog'
import { buildTaxInvoiceDoc, printTaxInvoice } from '../paper/printDocument'
import { InvoicedClient } from './InvoicedClient'
import {
  createInvoice,
  dueDateOf,
  type InvoiceLine,
  LONGEST_REFERENCE,
  readDeliveryAddress,
} from './invoices'
import { QuickClientForm } from './QuickClientForm'

interface InvoiceCreateDialogProps {
  bookId: string
  onClose: () => void
  /** Called once, when the invoice exists. */
  onCreated: (number: string, id: string) => void
  /** What it begins with, such as what a delivery note has delivered. */
  seedLines?: readonly InvoiceLine[]
  seedCustomerId?: string
}

/** What happens with the invoice once it exists. */
type Next = 'print' | 'mail' | null

/** One tax invoice for a client, from what is typed here. */
export function InvoiceCreateDialog(props: InvoiceCreateDialogProps) {
  const { bookId, onClose, onCreated, seedLines, seedCustomerId = '' } = props
  const { tenantId = '', branchId } = usePortalContext().context
  const { mayManage: mayOverride } = useMayManage('manage_finance', tenantId)
  const { data: clients = [] } = useQuery(clientsQuery(tenantId))
  const [id] = useState(newId)
  const [clientId, setClientId] = useState(seedCustomerId)
  const [invoiceDate, setInvoiceDate] = useState(() => sastDateString())
  /** Null while it follows from the client's terms. */
  const [typedDueDate, setDueDate] = useState<string | null>(null)
  const [deliveryDate, setDeliveryDate] = useState('')
  const [typedAddress, setAddress] = useState<string | null>(null)
  const [reference, setReference] = useState('')
  const [notes, setNotes] = useState('')
  const [lines, setLines] = useState<DocumentLine[]>(() =>
    seedLines?.length ? [...seedLines] : [newDocumentLine()],
  )
  /** The number of the invoice, once it exists and is to be mailed. */
  const [mailed, setMailed] = useState<string | null>(null)
  const [newClientName, nameNewClient] = useState<string | null>(null)
  const written = writtenLines(lines)
  const totals = computeDocumentTotals(written)
  const { mayLeave, letGo } = useLeaveGuard(
    clientId !== seedCustomerId || written.length > 0 || Boolean(reference || notes),
  )

  const client = clients.find((each) => each.id === clientId)
  const dueDate = typedDueDate || dueDateOf(invoiceDate, client)
  const { data: usualAddress = '' } = useQuery({
    queryKey: ['client_addresses', 'delivery', clientId],
    queryFn: () => readDeliveryAddress(client as Client),
    enabled: client !== undefined,
  })
  const deliveryAddress = typedAddress ?? usualAddress

  const save = useSave(
    (_next: Next) =>
      withinCredit(
        mayOverride,
        (override) =>
          createInvoice(
            {
              ...{ id, bookId, branchId, clientId, invoiceDate, dueDate, deliveryDate, deliveryAddress },
              ...{ reference, notes, lines },
            },
            override,
          ),
        'You have permission to override. This will be recorded in the audit log. Continue?',
      ),
    {
      failure: 'Failed to create invoice',
      refresh: ['sales_invoices'],
      onSaved(made, next) {
        if (!made) return
        notify.success('Invoice created', { description: made.number })
        letGo()
        const number = made.number ?? ''
        if (next === 'mail') return setMailed(number)
        if (next === 'print')
          printTaxInvoice(id).catch((error) =>
            notify.error('Print failed', { description: failureText(error) }),
          )
        onCreated(number, id)
      },
    },
  )
  // It may have been issued. What is sent again has to be the same, and then counts once.
  const isUnanswered = save.isError && isNoReply(save.error)

  function create(next: Next) {
    if (!clientId) return notify.error('Client required')
    if (written.length === 0) return notify.error('Add at least one line')
    save.mutate(next)
  }
  const close = async () => {
    if (await mayLeave()) onClose()
  }

  if (mailed !== null) {
    return (
      <MailDocumentDialog
        open
        onClose={() => onCreated(mailed, id)}
        name={`${DOCUMENT_TITLES.tax_invoice} ${mailed}`}
        to={client?.email}
        docId={id}
        buildA4Doc={buildTaxInvoiceDoc}
        words={{ to: 'Send invoice PDF to email:', done: 'Invoice emailed' }}
      />
    )
  }
  return (
    <Dialog open onOpenChange={(isOpen) => isOpen || void close()}>
      <DialogContent
        className="h-[calc(100dvh-1rem)] sm:max-w-[calc(100%-1rem)]"
        aria-describedby={undefined}
      >
        <DialogHeader>
          <p className="text-muted-foreground text-xs">New document</p>
          <DialogTitle>Tax Invoice</DialogTitle>
        </DialogHeader>
        <DialogBody>
          <fieldset
            disabled={save.isPending || isUnanswered}
            className="grid min-w-0 grid-cols-1 gap-x-12 gap-y-6 lg:grid-cols-[minmax(0,1fr)_18rem]"
          >
            <div className="grid min-w-0 grid-cols-1 content-start gap-6">
              <div className="grid grid-cols-1 gap-4 sm:grid-cols-3">
                <Field label="Client" required className="sm:col-span-3">
                  {(aria) => (
                    <ClientSelect
                      {...aria}
                      tenantId={tenantId}
                      placeholder="Search by name, code, email, VAT…"
                      value={clientId}
                      onValueChange={setClientId}
                      onCreate={nameNewClient}
                    />
                  )}
                </Field>
                <Field label="Invoice date">
                  {(aria) => <DateField {...aria} value={invoiceDate} onValueChange={setInvoiceDate} />}
                </Field>
                <Field label="Due date">
                  {(aria) => <DateField {...aria} value={dueDate} onValueChange={setDueDate} />}
                </Field>
                <Field label="Delivery date">
                  {(aria) => <DateField {...aria} value={deliveryDate} onValueChange={setDeliveryDate} />}
                </Field>
                <Field label="Delivery address" className="sm:col-span-3">
                  {(aria) => (
                    <Textarea
                      {...aria}
                      rows={3}
                      placeholder="Street, city, province, postal code"
                      value={deliveryAddress}
                      onValueChange={setAddress}
                    />
                  )}
                </Field>
                <Field label="Reference">
                  {(aria) => (
                    <Input
                      {...aria}
                      autoComplete="off"
                      maxLength={LONGEST_REFERENCE}
                      placeholder="PO number, project, etc."
                      value={reference}
                      onValueChange={setReference}
                    />
                  )}
                </Field>
                <Field label="Notes (memo)" className="sm:col-span-2">
                  {(aria) => <Input {...aria} autoComplete="off" value={notes} onValueChange={setNotes} />}
                </Field>
              </div>
              <DocumentLineEditor
                lines={lines}
                onChange={setLines}
                tenantId={tenantId}
                branchId={branchId}
                priceLevelId={client?.price_level_id}
                allowSerials
                showTopAddButtons={false}
              />
            </div>
            <InvoicedClient client={client} total={totals.incl} />
          </fieldset>
        </DialogBody>
        {isUnanswered && (
          <p role="alert" className="px-4 pb-3 text-destructive sm:px-6">
            No answer came, so the invoice may exist. Press “Create Invoice” again: it is issued once.
          </p>
        )}
        <DialogFooter className="sm:items-center">
          <p className="grow tabular-nums">
            {client ? `Billing ${client.name}` : 'No client selected'} · <b>Total: {money(totals.incl)}</b>
          </p>
          <Button
            variant="outline"
            className="max-sm:hidden"
            disabled={save.isPending}
            onClick={() => void close()}
          >
            Cancel
          </Button>
          <Button
            variant="outline"
            className="max-sm:hidden"
            disabled={save.isPending}
            onClick={() => create('print')}
          >
            Create & Print
          </Button>
          <Button
            variant="outline"
            className="max-sm:hidden"
            disabled={save.isPending}
            onClick={() => create('mail')}
          >
            Create & Email
          </Button>
          <Button disabled={save.isPending} onClick={() => create(null)}>
            {save.isPending ? 'Creating…' : 'Create Invoice'}
          </Button>
        </DialogFooter>
      </DialogContent>
      <QuickClientForm
        name={newClientName}
        place={{ tenantId, branchId }}
        onClose={() => nameNewClient(null)}
        onCreated={setClientId}
      />
    </Dialog>
  )
}
