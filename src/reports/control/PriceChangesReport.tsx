import { useQuery } from '@tanstack/react-query'
import { dateTime, money } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import type { DataFilter } from '@/ui/dataTable/filters'
import { Tooltip } from '@/ui/layers/Tooltip'
import { LoadError } from '@/ui/page/LoadError'
import type { ReportPlace } from '../center/catalogue'
import { askReport } from '../report/askReport'
import { daysText } from '../report/daysText'
import type { ReportReply, ReportScope } from '../report/report'
import { ControlList } from './ControlList'
import { type PriceChange, priceChangesOf } from './priceChanges'
import { receivedBy, type TerminalPrices } from './receivedBy'

const FIELDS: Record<string, string> = {
  retail_incl: 'Price incl. VAT',
  base_price: 'Price excl. VAT',
}

const FILTERS: DataFilter<PriceChange>[] = [
  {
    key: 'field',
    label: 'Field',
    kind: 'choice',
    options: Object.entries(FIELDS).map(([value, label]) => ({ value, label })),
  },
]

const price = (key: 'old_value' | 'new_value', header: string): DataColumn<PriceChange> => ({
  key,
  header,
  width: 110,
  numeric: true,
  sortable: false,
  hideOnPhone: key === 'old_value' && 'entirely',
  cell: (row) => (row[key] === null ? '—' : money(row[key])),
})

const columnsOf = (terminals: readonly TerminalPrices[] | undefined): DataColumn<PriceChange>[] => [
  { key: 'changed_at', header: 'Changed At', width: 170, cell: (row) => dateTime(row.changed_at) },
  { key: 'product', header: 'Product', searchable: true, sortable: false, hideOnPhone: true },
  {
    key: 'field',
    header: 'Field',
    width: 130,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ field }) => FIELDS[field] ?? field,
  },
  price('old_value', 'Old'),
  price('new_value', 'New'),
  {
    key: 'source',
    header: 'Source',
    width: 100,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ source }) => source || 'manual',
  },
  {
    key: 'changed_by_email',
    header: 'Changed By',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ changed_by_email }) => changed_by_email || '—',
  },
  {
    key: 'received',
    header: 'Terminals Received',
    width: 150,
    align: 'right',
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ changed_at }) => (terminals ? <Received {...receivedBy(terminals, changed_at)} /> : '…'),
  },
]

export default function PriceChangesReport(place: ReportPlace) {
  return <ControlList {...place}>{(scope) => <Changes scope={scope} />}</ControlList>
}

function Changes({ scope }: { scope: ReportScope }) {
  const { data, error, refetch } = useQuery({
    queryKey: ['reports', 'terminal-prices', scope],
    queryFn: async () =>
      ((await askReport('terminal-prices', scope, {})) as ReportReply<TerminalPrices>).rows,
  })
  if (error) return <LoadError what="The terminals" error={error} onRetry={refetch} />
  return (
    <DataTable
      label="Product price changes"
      note={`Product price change audit — who changed, when, and which terminals received the update • ${daysText(scope)}`}
      name="prices"
      source={priceChangesOf(scope)}
      columns={columnsOf(data)}
      filters={FILTERS}
      defaultSort={{ key: 'changed_at', direction: 'desc' }}
      searchPlaceholder="Search product, person…"
      empty={{ title: 'No price was changed in this period' }}
    />
  )
}

function Received({ received, pending }: ReturnType<typeof receivedBy>) {
  const terminals = received.length + pending.length
  if (terminals === 0) return <span title="No terminals registered">—</span>
  return (
    <Tooltip
      content={
        <>
          <p>Received: {received.join(', ') || '(none)'}</p>
          {pending.length > 0 && <p>Pending: {pending.join(', ')}</p>}
        </>
      }
    >
      <button type="button" className="underline decoration-dotted underline-offset-4">
        {received.length}/{terminals}
      </button>
    </Tooltip>
  )
}
