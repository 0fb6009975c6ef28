import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useTabOpener } from '@/backoffice/navigation/useNavigation'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable, type RowOf } from '@/ui/DataTable'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { State } from '@/ui/State'
import { attempt } from '../attempts'
import { QuoteForm } from './QuoteForm'
import { convertQuoteToSalesOrder, markQuote, quotesOf } from './quotes'

type Quote = RowOf<ReturnType<typeof quotesOf>>

const REFRESH = ['quotes']

const COLUMNS: DataColumn<Quote>[] = [
  { key: 'quote_number', header: 'Quote #', width: 130, searchable: true, sortable: false },
  { key: 'customer_name', header: 'Customer', searchable: true, sortable: false, hideOnPhone: true },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status, voided_at }) => <State>{voided_at ? 'void' : status}</State>,
  },
  {
    key: 'total_amount',
    header: 'Total',
    numeric: true,
    width: 120,
    sortable: false,
    cell: ({ total_amount }) => money(total_amount),
  },
  {
    key: 'valid_until',
    header: 'Valid Until',
    width: 120,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ valid_until }) => day(valid_until),
  },
  {
    key: 'created_at',
    header: 'Date',
    width: 120,
    hideOnPhone: 'entirely',
    cell: ({ created_at }) => day(created_at),
  },
  {
    key: 'actions',
    header: 'Actions',
    width: 180,
    sortable: false,
    csv: false,
    cell: (quote) => <QuoteSteps quote={quote} />,
  },
]

const STATUSES = ['draft', 'sent', 'accepted', 'converted', 'expired'].map((value) => ({
  value,
  label: value,
}))

export default function QuotesPage() {
  const { context } = usePortalContext()
  const { tenantId = '' } = context
  const [isNew, setNew] = useState(false)
  const openNew = () => setNew(true)
  return (
    <>
      <DataTable
        title="Quotes & Proformas"
        source={useMemo(() => quotesOf(tenantId), [tenantId])}
        columns={COLUMNS}
        filters={[{ key: 'status', label: 'Status', kind: 'choice', options: STATUSES }]}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        empty={{
          title: 'No quotes yet — quotes are the first step in the Sell workflow.',
          children: <Button onClick={openNew}>Create first quote</Button>,
        }}
        actions={
          <Button onClick={openNew}>
            <Plus />
            New Quote
          </Button>
        }
      />
      <FormDialog open={isNew} onClose={() => setNew(false)} className="sm:max-w-6xl" refresh={REFRESH}>
        <QuoteForm place={context} />
      </FormDialog>
    </>
  )
}

/** What becomes of a quote next. */
function QuoteSteps({ quote }: { quote: Quote }) {
  const { id, status } = quote
  const openOrders = useTabOpener()('sales-orders')
  const marking = useSave((to: 'sent' | 'accepted') => markQuote(id, status, to), {
    success: ({ status }) => `Quote marked as ${status}`,
    refresh: REFRESH,
  })
  const converting = useSave(
    () => attempt(`order ${id}`, (orderId) => convertQuoteToSalesOrder({ quoteId: id, status, orderId })),
    {
      success: ({ order_number }) => `Created ${order_number}`,
      refresh: [...REFRESH, 'sales_order_list'],
      onSaved: openOrders,
    },
  )
  if (quote.voided_at || quote.converted_sale_id) return null
  const look = {
    size: 'sm',
    variant: 'outline',
    disabled: marking.isPending || converting.isPending,
  } as const
  return (
    <span className="flex gap-1">
      {status === 'draft' && (
        <Button {...look} onClick={() => marking.mutate('sent')}>
          Mark as sent
        </Button>
      )}
      {status === 'sent' && (
        <Button {...look} onClick={() => marking.mutate('accepted')}>
          Accept
        </Button>
      )}
      {(status === 'sent' || status === 'accepted') && (
        <Button {...look} onClick={() => converting.mutate()}>
          → Order
        </Button>
      )}
    </span>
  )
}
