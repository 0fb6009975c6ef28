import { dateTime, money } from '@/shared/officeText'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { type CentreReply, centreList } from './appOperations'
import type { CentreProps } from './centreSections'
import { inWords, shortId } from './walletText'

type Entry = CentreReply<'ledger'>['entries'][number]

const COLUMNS: DataColumn<Entry>[] = [
  {
    key: 'created_at',
    header: 'Date',
    width: 180,
    cell: ({ created_at }) => dateTime(created_at),
  },
  {
    key: 'wallet_id',
    header: 'Wallet',
    width: 110,
    sortable: false,
    searchable: true,
    hideOnPhone: true,
    cell: ({ wallet_id }) => <span className="font-mono">{shortId(wallet_id)}</span>,
  },
  {
    key: 'transaction_type',
    header: 'Type',
    width: 150,
    hideOnPhone: true,
    cell: ({ transaction_type }) => inWords(transaction_type),
  },
  { key: 'amount', header: 'Amount', numeric: true, width: 130, cell: ({ amount }) => money(amount) },
  {
    key: 'status',
    header: 'Status',
    width: 150,
    hideOnPhone: true,
    cell: ({ status, lacksSale }) =>
      lacksSale ? <State needs="now">No sale arrived</State> : <State>{inWords(status)}</State>,
  },
  {
    key: 'reason',
    header: 'Reason',
    sortable: false,
    hideOnPhone: true,
    cell: ({ reason }) => reason || '—',
  },
]

const FILTERS: DataFilter<Entry>[] = [
  { key: 'created_at', label: 'Date', kind: 'days' },
  {
    key: 'transaction_type',
    label: 'Type',
    kind: 'choice',
    options: ['purchase', 'refund', 'admin_credit', 'topup', 'settlement_voucher'].map((value) => ({
      value,
      label: inWords(value),
    })),
  },
  {
    key: 'lacksSale',
    label: 'Sale',
    kind: 'choice',
    options: [{ value: 'true', label: 'Charged a day ago, no sale arrived' }],
  },
]

export default function WalletLedgerSection({ customerId }: CentreProps) {
  return (
    <DataTable
      named
      label="Append-only wallet ledger"
      note="Audit trail of every wallet movement. Entries are never edited or deleted."
      source={centreList('ledger', customerId, ({ entries }) => entries)}
      columns={COLUMNS}
      filters={FILTERS}
      defaultSort={{ key: 'created_at', direction: 'desc' }}
      searchPlaceholder="Search wallet…"
      empty={{ title: 'No ledger entries yet.' }}
      file={false}
      fill
    />
  )
}
