import { count, dateTime, money } from '@/shared/officeText'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { type CentreReply, centreList } from '../app/appOperations'
import { KIND_LABELS, type SettlementLine } from './settlementFiles'

type Redeemer = CentreReply<'settlement_members'>['members'][number]

interface PeriodProps {
  customerId: string
  period: { from: string; to: string; branchId: string | null }
}

export const LINE_FILTERS: DataFilter<SettlementLine>[] = [
  {
    key: 'kind',
    label: 'Type',
    kind: 'choice',
    options: Object.entries(KIND_LABELS).map(([value, label]) => ({ value, label })),
  },
]

const LINES: DataColumn<SettlementLine>[] = [
  {
    key: 'branch_name',
    header: 'Store',
    searchable: true,
    cell: ({ branch_name }) => branch_name || 'Unassigned',
  },
  {
    key: 'occurred_at',
    header: 'When',
    width: 180,
    hideOnPhone: true,
    cell: ({ occurred_at }) => dateTime(occurred_at),
  },
  { key: 'kind', header: 'Type', width: 110, hideOnPhone: true, cell: ({ kind }) => KIND_LABELS[kind] },
  {
    key: 'patron_name',
    header: 'Member',
    hideOnPhone: true,
    searchable: true,
    cell: ({ patron_name }) => patron_name || '—',
  },
  {
    key: 'patron_phone',
    header: 'Phone',
    width: 150,
    hideOnPhone: true,
    sortable: false,
    cell: ({ patron_phone }) => patron_phone || '—',
  },
  {
    key: 'reference',
    header: 'Reference',
    hideOnPhone: true,
    cell: ({ reference }) => <span className="font-mono">{reference || '—'}</span>,
  },
  { key: 'amount', header: 'Amount', numeric: true, width: 130, cell: ({ amount }) => money(amount) },
]

export function RedemptionLines({ customerId, period }: PeriodProps) {
  return (
    <DataTable
      label="Transaction detail"
      name="lines"
      source={centreList('settlement_lines', customerId, ({ lines }) => lines, period)}
      columns={LINES}
      filters={LINE_FILTERS}
      defaultSort={{ key: 'occurred_at', direction: 'desc' }}
      searchPlaceholder="Name, phone, order no…"
      empty={{ title: 'Nobody has redeemed anything in this period.' }}
      file={false}
    />
  )
}

const REDEEMERS: DataColumn<Redeemer>[] = [
  {
    key: 'branch_name',
    header: 'Store',
    searchable: true,
    cell: ({ branch_name }) => branch_name || 'Unassigned',
  },
  { key: 'patron_name', header: 'Member', cell: ({ patron_name }) => patron_name || '—' },
  {
    key: 'patron_phone',
    header: 'Phone',
    width: 150,
    hideOnPhone: true,
    sortable: false,
    cell: ({ patron_phone }) => patron_phone || '—',
  },
  {
    key: 'count',
    header: 'Payments',
    numeric: true,
    width: 110,
    hideOnPhone: true,
    cell: (row) => count(row.count),
  },
  { key: 'amount', header: 'Amount', numeric: true, width: 130, cell: ({ amount }) => money(amount) },
]

export function Redeemers({ customerId, period }: PeriodProps) {
  return (
    <DataTable
      label="Who redeemed"
      name="members"
      source={centreList('settlement_members', customerId, ({ members }) => members, period)}
      columns={REDEEMERS}
      defaultSort={{ key: 'amount', direction: 'desc' }}
      searchPlaceholder="Name, phone, store…"
      empty={{ title: 'Nobody has redeemed anything in this period.' }}
      file={false}
    />
  )
}
