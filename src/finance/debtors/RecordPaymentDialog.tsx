import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { callServerFunction, type FunctionInput } from '@/core/serverFunctions'
import { ClientSelect } from '@/sales-documents/clients/ClientSelect'
import { isNoReply } from '@/shared/failures/failures'
import { newId } from '@/shared/ids'
import { formatMoney, roundCents } from '@/shared/money'
import { day, money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { DateField } from '@/ui/fields/DateField'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { useSave } from '@/ui/record/useSave'
import type { BookProps } from '../ledger/books'
import { clientAccount } from './clientAccount'
import { balanceOf } from './debtors'
import {
  type Allocations,
  autoAllocatePayment,
  type OpenInvoice,
  openInvoicesOf,
  PAYMENT_METHODS,
  type PaymentMethod,
} from './payments'

interface RecordPaymentDialogProps extends BookProps {
  onClose: () => void
  onSaved?: () => void
}

/** Takes down money from a client, and spreads it with what lay on his account over his open invoices. */
export function RecordPaymentDialog({
  bookId,
  tenantId,
  onClose,
  onSaved = onClose,
}: RecordPaymentDialogProps) {
  const client = useQueryClient()
  const [paymentId] = useState(newId)
  const [clientId, setClientId] = useState('')
  const [amount, setAmount] = useState<number | null>(null)
  const [method, setMethod] = useState<PaymentMethod>('eft')
  const [date, setDate] = useState(() => sastDateString())
  const [reference, setReference] = useState('')
  const [allocations, setAllocations] = useState<Allocations>({})
  const { mayLeave, letGo } = useLeaveGuard(clientId !== '' || amount !== null)

  const account = useQuery({ ...clientAccount(clientId), enabled: clientId !== '' })
  const onAccount = account.data?.on_account ?? 0
  const available = roundCents((amount ?? 0) + onAccount)
  const open = useQuery({ ...openInvoicesOf(bookId, clientId), enabled: clientId !== '' })
  // What somebody else has paid meanwhile is no longer in the list.
  const parts = (open.data ?? []).flatMap(({ id }) => {
    const part = allocations[id]
    return part ? [{ invoiceId: id, amount: part }] : []
  })
  const allocated = roundCents(parts.reduce((sum, part) => sum + part.amount, 0))

  const save = useSave(
    (payment: Omit<FunctionInput<'sales-documents'> & { action: 'receive_money' }, 'action'>) =>
      callServerFunction('sales-documents', { action: 'receive_money', ...payment }),
    {
      success: (_, payment) => ({
        title: 'Payment recorded',
        description: `${formatMoney(payment.amount || allocated)} ${payment.allocations.length > 0 ? `across ${payment.allocations.length} invoice(s)` : 'on account'}`,
      }),
      failure: 'Failed',
      refresh: ['payments_received', 'sales_invoices'],
      onSaved() {
        letGo()
        onSaved()
      },
      onFailed() {
        // Somebody else may have paid, credited or voided an invoice meanwhile.
        void client.invalidateQueries({ queryKey: ['sales_invoices'] })
        return false
      },
    },
  )
  // It may have been recorded. What is sent again has to be the same, and then counts once.
  const isUnanswered = save.isError && isNoReply(save.error)

  function record() {
    if (isUnanswered && save.variables) return save.mutate(save.variables)
    if (!clientId) return notify.error('Customer required')
    if (!amount && !(onAccount > 0 && allocated > 0)) return notify.error('Amount must be > 0')
    if (!date) return notify.error('Date required')
    if (allocated > available) return notify.error('Allocated exceeds payment amount')
    save.mutate({
      paymentId,
      bookId,
      clientId,
      amount: amount ?? 0,
      method,
      reference,
      date,
      allocations: parts,
    })
  }

  return (
    <Dialog open onOpenChange={async (isOpen) => !isOpen && (await mayLeave()) && onClose()}>
      <DialogContent className="sm:max-w-2xl" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>Record Payment</DialogTitle>
        </DialogHeader>
        <DialogBody>
          <fieldset
            disabled={save.isPending || isUnanswered}
            className="grid grid-cols-1 gap-4 sm:grid-cols-2"
          >
            <Field label="Customer" required className="sm:col-span-2">
              {(aria) => (
                <ClientSelect
                  {...aria}
                  tenantId={tenantId}
                  placeholder="Select customer…"
                  value={clientId}
                  onValueChange={(chosen) => {
                    setClientId(chosen)
                    setAllocations({})
                  }}
                />
              )}
            </Field>
            <Field label="Amount (R)" required>
              {(aria) => <NumberField {...aria} min={0} value={amount} onValueChange={setAmount} />}
            </Field>
            <Field label="Method">
              {(aria) => (
                <Select
                  {...aria}
                  options={PAYMENT_METHODS}
                  value={method}
                  onValueChange={(chosen) => setMethod(chosen as PaymentMethod)}
                />
              )}
            </Field>
            <Field label="Date">
              {(aria) => <DateField {...aria} value={date} onValueChange={setDate} />}
            </Field>
            <Field label="Reference">
              {(aria) => (
                <Input
                  {...aria}
                  maxLength={200}
                  placeholder="Bank ref, cheque #, terminal ref…"
                  value={reference}
                  onValueChange={setReference}
                />
              )}
            </Field>
            {clientId && (
              <OpenInvoices
                key={clientId}
                invoices={open.data}
                error={open.error}
                onRetry={open.refetch}
                available={available}
                allocated={allocated}
                onAccount={onAccount}
                allocations={allocations}
                onChange={setAllocations}
              />
            )}
          </fieldset>
        </DialogBody>
        {isUnanswered && (
          <p role="alert" className="px-4 pb-3 text-destructive sm:px-6">
            No answer came, so the payment may have been recorded. Press “Record Payment” again: it counts
            once.
          </p>
        )}
        <DialogFooter>
          <Button variant="outline" onClick={async () => (await mayLeave()) && onClose()}>
            Cancel
          </Button>
          <Button disabled={save.isPending} onClick={record}>
            {save.isPending ? 'Recording…' : 'Record Payment'}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

interface OpenInvoicesProps {
  invoices: readonly OpenInvoice[] | undefined
  error: unknown
  onRetry: () => unknown
  available: number
  allocated: number
  onAccount: number
  allocations: Allocations
  onChange: (allocations: Allocations) => void
}

function OpenInvoices(props: OpenInvoicesProps) {
  const { invoices, error, onRetry, available, allocated, onAccount, allocations, onChange } = props
  if (error && !invoices) {
    return (
      <div className="sm:col-span-2">
        <LoadError what="The open invoices" error={error} onRetry={onRetry} />
      </div>
    )
  }
  if (!invoices) return <Skeleton className="h-24 sm:col-span-2" />
  return (
    <section className="grid grid-cols-1 gap-2 border-t pt-4 sm:col-span-2">
      <div className="flex flex-wrap items-center gap-x-4 gap-y-1">
        <h3 className="grow font-semibold">Allocate across open invoices ({invoices.length})</h3>
        <Button
          size="sm"
          variant="outline"
          disabled={invoices.length === 0}
          onClick={() => onChange(autoAllocatePayment(available, invoices))}
        >
          Auto-allocate (FIFO)
        </Button>
      </div>
      <p className="flex flex-wrap gap-x-4 text-muted-foreground tabular-nums">
        {onAccount > 0 && <span>On account already: {money(onAccount)}</span>}
        <span>Allocated: {money(allocated)}</span>
        <span>Remaining: {money(Math.max(0, roundCents(available - allocated)))}</span>
      </p>
      {invoices.length === 0 ? (
        <p>No open invoices. Payment will sit on account.</p>
      ) : (
        <Table>
          <TableHeader>
            <TableRow>
              <TableHead className="pl-0">Invoice</TableHead>
              <TableHead className="max-sm:hidden">Date</TableHead>
              <TableHead numeric className="max-sm:hidden">
                Total
              </TableHead>
              <TableHead numeric>Balance</TableHead>
              <TableHead numeric className="pr-0">
                Allocate
              </TableHead>
            </TableRow>
          </TableHeader>
          <TableBody>
            {invoices.map((invoice) => (
              <OpenInvoiceRow
                key={invoice.id}
                invoice={invoice}
                part={allocations[invoice.id] ?? null}
                onPart={(part) => onChange({ ...allocations, [invoice.id]: part })}
              />
            ))}
          </TableBody>
        </Table>
      )}
    </section>
  )
}

interface OpenInvoiceRowProps {
  invoice: OpenInvoice
  part: number | null
  onPart: (part: number | null) => void
}

function OpenInvoiceRow({ invoice, part, onPart }: OpenInvoiceRowProps) {
  const balance = roundCents(balanceOf(invoice))
  return (
    <TableRow>
      <TableCell className="pl-0">{invoice.invoice_number}</TableCell>
      <TableCell className="max-sm:hidden">{day(invoice.invoice_date)}</TableCell>
      <TableCell numeric className="max-sm:hidden">
        {money(invoice.total_amount)}
      </TableCell>
      <TableCell numeric>{money(balance)}</TableCell>
      <TableCell numeric className="pr-0">
        <NumberField
          aria-label={`Allocate to ${invoice.invoice_number}`}
          className="w-28"
          min={0}
          max={balance}
          value={part}
          onValueChange={onPart}
        />
      </TableCell>
    </TableRow>
  )
}
