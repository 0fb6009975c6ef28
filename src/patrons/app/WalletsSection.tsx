import { useNavigate } from 'react-router'
import { tabPath } from '@/frame/tabs/officePage'
import { dateTime, money } from '@/shared/officeText'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { Section } from '@/ui/page/Section'
import { type CentreReply, centreList } from './appOperations'
import type { CentreProps } from './centreSections'
import { inWords, shortId } from './walletText'

type Wallet = CentreReply<'wallets'>['wallets'][number]
type Topup = CentreReply<'wallet_topups'>['topups'][number]

const NEWEST = { key: 'created_at', direction: 'desc' } as const

const WALLETS: DataColumn<Wallet>[] = [
  {
    key: 'id',
    header: 'Wallet',
    width: 112,
    sortable: false,
    searchable: true,
    cell: ({ id }) => <span className="font-mono">{shortId(id)}</span>,
  },
  {
    key: 'status',
    header: 'Status',
    cell: ({ status }) => <State needs={status === 'active' ? undefined : 'soon'}>{inWords(status)}</State>,
  },
  {
    key: 'balanceCents',
    header: 'Balance',
    numeric: true,
    width: 130,
    cell: ({ balanceCents }) => money(balanceCents / 100),
  },
  {
    key: 'created_at',
    header: 'Opened',
    width: 180,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
]

const TOPUPS: DataColumn<Topup>[] = [
  {
    key: 'merchant_reference',
    header: 'Reference',
    sortable: false,
    searchable: true,
    cell: ({ merchant_reference }) => <span className="font-mono">{merchant_reference ?? '—'}</span>,
  },
  {
    key: 'amount_cents',
    header: 'Amount',
    numeric: true,
    width: 130,
    cell: ({ amount_cents }) => money(amount_cents / 100),
  },
  {
    key: 'provider_mode',
    header: 'Mode',
    width: 110,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ provider_mode }) => provider_mode ?? '—',
  },
  { key: 'status', header: 'Status', width: 140, cell: (topup) => <TopupState {...topup} /> },
  {
    key: 'ledger_transaction_id',
    header: 'Ledger entry',
    width: 120,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ ledger_transaction_id }) => (ledger_transaction_id ? 'Posted' : '—'),
  },
  {
    key: 'created_at',
    header: 'Created',
    width: 180,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
]

/** What the gateway has checked and nobody has posted is money that its member misses. */
function TopupState({ status }: Pick<Topup, 'status'>) {
  if (status === 'posted') return 'Posted'
  const needs = { verified: 'now', failed: 'soon' } as const
  return <State needs={needs[status as keyof typeof needs]}>{inWords(status)}</State>
}

const CREATED: DataFilter<Wallet & Topup> = { key: 'created_at', label: 'Created', kind: 'days' }

export default function WalletsSection({ customerId }: CentreProps) {
  const navigate = useNavigate()
  return (
    <div className="grid grid-cols-1 gap-4">
      <Section title="Member wallet balances" note="Balances derived from the append-only ledger.">
        <DataTable
          label="Member wallet balances"
          name="wallets"
          source={centreList('wallets', customerId, ({ wallets }) => wallets)}
          columns={WALLETS}
          filters={[CREATED as DataFilter<Wallet>]}
          defaultSort={NEWEST}
          onRowClick={({ id }) => navigate(`${tabPath('app-ops-ledger')}&q=${id}`)}
          searchPlaceholder="Search wallet…"
          empty={{ title: 'No wallets yet.' }}
          file={false}
        />
      </Section>
      <Section
        title="Top-up reconciliation"
        note="Top-up intents and their gateway outcome. No credentials are shown."
      >
        <DataTable
          label="Top-up reconciliation"
          name="topups"
          source={centreList('wallet_topups', customerId, ({ topups }) => topups)}
          columns={TOPUPS}
          filters={[CREATED as DataFilter<Topup>]}
          defaultSort={NEWEST}
          searchPlaceholder="Search reference…"
          empty={{ title: 'No top-ups recorded.' }}
        />
      </Section>
    </div>
  )
}
