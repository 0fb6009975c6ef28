import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useTabOpener } from '@/frame/navigation/useNavigation'
import { day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import type { MenuAction } from '@/ui/layers/menuActions'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useSave } from '@/ui/record/useSave'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import { attempt } from '../attempts'
import { DocumentDetails } from '../DocumentDetails'
import { DocumentRowActions } from '../paper/DocumentRowActions'
import { buildQuoteDoc, printQuote } from '../paper/printDocument'
import { DOCUMENT_LISTS, useDocumentStep } from '../salesDocuments'
import { QuoteForm } from './QuoteForm'
import {
  convertQuoteToSalesOrder,
  copyOfQuote,
  markQuote,
  type QuoteCopy,
  quotesOf,
  readQuote,
} from './quotes'

type Quote = RowOf<ReturnType<typeof quotesOf>>

const REFRESH = ['quotes']

const COLUMNS: DataColumn<Quote>[] = [
  { key: 'quote_number', header: 'Quote #', width: 122, searchable: true, sortable: false },
  { key: 'customer_name', header: 'Customer', searchable: true, sortable: false, hideOnPhone: true },
  {
    key: 'status',
    header: 'Status',
    width: 96,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status, voided_at }) => <State>{voided_at ? 'void' : status}</State>,
  },
  {
    key: 'total_amount',
    header: 'Total',
    numeric: true,
    width: 116,
    sortable: false,
    cell: ({ total_amount }) => money(total_amount),
  },
  {
    key: 'valid_until',
    header: 'Valid Until',
    width: 114,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ valid_until }) => day(valid_until),
  },
  {
    key: 'created_at',
    header: 'Date',
    width: 114,
    hideOnPhone: 'entirely',
    cell: ({ created_at }) => day(created_at),
  },
]

const STATUSES = ['draft', 'sent', 'accepted', 'converted', 'expired'].map((value) => ({
  value,
  label: value,
}))

export default function QuotesPage() {
  const { context } = usePortalContext()
  const { tenantId = '', branchId } = context
  const [opened, setOpened] = useState<QuoteCopy | 'new' | null>(null)
  const openNew = () => setOpened('new')
  const { open } = useOpenRecord()
  const copying = useSave(copyOfQuote, { onSaved: setOpened })
  const isPhone = useMediaQuery(PHONE)
  const stepsOf = useQuoteSteps(branchId)
  const actions: DataColumn<Quote> = {
    key: 'actions',
    header: 'Actions',
    width: 180,
    sortable: false,
    csv: false,
    hideOnPhone: 'entirely',
    cell: (quote) => (
      <span className="flex gap-1">
        {stepsOf(quote).map(({ label, disabled, onSelect }) => (
          <Button key={label} size="sm" variant="outline" disabled={disabled} onClick={() => onSelect()}>
            {label}
          </Button>
        ))}
      </span>
    ),
  }
  const menu: DataColumn<Quote> = {
    key: 'menu',
    header: '',
    width: 64,
    sortable: false,
    csv: false,
    cell: (quote) => (
      <DocumentRowActions
        docType="quote"
        docId={quote.id}
        docNumber={quote.quote_number}
        status={quote.voided_at ? 'voided' : quote.status}
        tenantId={tenantId}
        buyerEmail={quote.customer_email}
        refresh={DOCUMENT_LISTS}
        next={isPhone ? stepsOf(quote) : undefined}
        onDuplicate={() => copying.mutate(quote.id)}
        onPrint={printQuote}
        buildA4Doc={buildQuoteDoc}
      />
    ),
  }
  return (
    <>
      <DataTable
        title="Quotes & Proformas"
        source={useMemo(() => quotesOf(tenantId), [tenantId])}
        columns={[...COLUMNS, actions, menu]}
        filters={[{ key: 'status', label: 'Status', kind: 'choice', options: STATUSES }]}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={({ id }) => open(id)}
        empty={{
          title: 'No quotes yet — quotes are the first step in the Sell workflow.',
          action: { label: 'Create first quote', onClick: openNew },
        }}
        actions={
          <Button onClick={openNew}>
            <Plus />
            New Quote
          </Button>
        }
      />
      <RecordDialog name="quote" queryKey={['quotes', tenantId]} read={readQuote}>
        {(quote) =>
          quote && (
            <DocumentDetails
              number={quote.quote_number}
              status={quote.voided_at ? 'void' : quote.status}
              facts={[
                ['Customer', quote.customer_name],
                ['Email', quote.customer_email],
                ['Phone', quote.customer_phone],
                ['Valid Until', quote.valid_until && day(quote.valid_until)],
                ['Notes', quote.notes],
                ['Cancelled', quote.void_reason],
                ['Total (incl)', money(quote.total_amount)],
              ]}
              lines={quote.items.map((item) => ({
                ...item,
                line_total_excl: item.line_total_excl ?? item.subtotal,
              }))}
              withPrices
            />
          )
        }
      </RecordDialog>
      <FormDialog
        open={opened !== null}
        onClose={() => setOpened(null)}
        className="sm:max-w-6xl"
        refresh={REFRESH}
      >
        <QuoteForm place={context} copy={opened === 'new' ? undefined : (opened ?? undefined)} />
      </FormDialog>
    </>
  )
}

/** What becomes of a quote next. */
function useQuoteSteps(branchId: string | null | undefined): (quote: Quote) => MenuAction[] {
  const openOrders = useTabOpener()('sales-orders')
  const marking = useDocumentStep(
    ({ quote, to }: { quote: Quote; to: 'sent' | 'accepted' }) => markQuote(quote.id, quote.status, to),
    { success: ({ status }) => `Quote marked as ${status}` },
  )
  const converting = useDocumentStep(
    ({ id, status }: Quote) =>
      attempt(`order ${id}`, (orderId) =>
        convertQuoteToSalesOrder({ quoteId: id, status, orderId, branchId }),
      ),
    { success: ({ order_number }) => `Created ${order_number}`, onSaved: openOrders },
  )
  const disabled = marking.isPending || converting.isPending
  return (quote) => {
    if (quote.voided_at || quote.converted_sale_id) return []
    const mark = (label: string, to: 'sent' | 'accepted') => ({
      label,
      disabled,
      onSelect: () => marking.mutate({ quote, to }),
    })
    const convert = { label: '→ Order', disabled, onSelect: () => converting.mutate(quote) }
    const steps: Record<string, MenuAction[]> = {
      draft: [mark('Mark as sent', 'sent')],
      sent: [mark('Accept', 'accepted'), convert],
      accepted: [convert],
    }
    return steps[quote.status] ?? []
  }
}
