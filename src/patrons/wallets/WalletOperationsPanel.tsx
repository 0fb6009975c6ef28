/*
 * Shows a customer's wallet settings above two tabs, one with top-ups and one with help tickets.
 * Settings come from a query of their own, while each list hands DataTable a source function and a
 * set of columns. Nothing here edits a top-up or a setting; the one change that starts here is a
 * ticket's status, made in TicketDialog after a click on a row. Refresh works by table name on the
 * query cache, so it needs no link to the list beside it.
 */
import { useIsFetching, useQuery, useQueryClient } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Select } from '@/ui/fields/Select'
import { State } from '@/ui/figures/State'
import { FactRow } from '@/ui/page/Facts'
import { Section } from '@/ui/page/Section'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { TicketDialog } from './TicketDialog'
import {
  MEMBER_TICKET_STATUSES,
  type MemberTicket,
  type TicketStatus,
  type Topup,
  ticketStatusText,
  ticketsOf,
  topupsOf,
  walletSettingsOf,
} from './walletOperations'

/** What members pay into their wallets, and what they need help with. */
export function WalletOperationsPanel({ customerId }: { customerId: string }) {
  return (
    <Section
      title="Wallet operations"
      note="Top-up intents and customer help requests. Neither list can create money."
    >
      <div className="grid grid-cols-1 gap-4">
        <WalletSwitches customerId={customerId} />
        <TabbedSections
          tabs={[
            { value: 'topups', label: 'Top-ups', content: <Topups customerId={customerId} /> },
            { value: 'tickets', label: 'Help tickets', content: <Tickets customerId={customerId} /> },
          ]}
        />
      </div>
    </Section>
  )
}

/**
 * Turns cents into rand before formatting, so 1999 becomes 19.99. Null and undefined count as 0,
 * which means that a limit that is not set reads as zero rand.
 */
const rand = (cents: number | null | undefined) => money((cents ?? 0) / 100)

function WalletSwitches({ customerId }: { customerId: string }) {
  const { data: settings } = useQuery(walletSettingsOf(customerId))
  // Nothing is drawn while the settings load, when reading them fails, or when the customer has no
  // settings row, for which the query gives null.
  if (!settings) return null
  // Not certain to be a list, hence the Array.isArray test below; its entries go through Number
  // before they are formatted as cents.
  const options = settings.wallet_topup_amount_options_cents
  // Label and value in the order shown. The switches are for reading only and appear as ON or OFF.
  const switches: [string, boolean][] = [
    ['Wallet', settings.wallet_enabled],
    ['Balance', settings.wallet_balance_enabled],
    ['Top-ups', settings.wallet_topups_enabled],
    ['Help tickets', settings.wallet_support_enabled],
    ['Pay with app', settings.wallet_payment_authorization_enabled],
  ]
  return (
    <div className="grid grid-cols-1 gap-2">
      <FactRow facts={switches.map(([label, isOn]) => ({ label, value: isOn ? 'ON' : 'OFF' }))} />
      <p className="text-muted-foreground tabular-nums">
        Limits {rand(settings.wallet_topup_min_cents)}–{rand(settings.wallet_topup_max_cents)} per top-up,
        daily cap {rand(settings.wallet_topup_daily_cap_cents)}
        {Array.isArray(options) && ` · options ${options.map((cents) => rand(Number(cents))).join(', ')}`}
      </p>
    </div>
  )
}

/** Members and the gateway write these lists, and who waits for them wants to look again. */
function Refresh({ table }: { table: string }) {
  const client = useQueryClient()
  // A query key matches by its beginning, so this counts every running query whose key starts with
  // the table name, and the button rests until they are done.
  const isReading = useIsFetching({ queryKey: [table] }) > 0
  return (
    <Button
      size="sm"
      variant="outline"
      disabled={isReading}
      onClick={() => client.invalidateQueries({ queryKey: [table] })}
    >
      Refresh
    </Button>
  )
}

/**
 * Keys are column names from the select in topupsOf. Reference, status and provider reference are
 * the searchable ones, and created_at alone keeps its sorting.
 */
const TOPUP_COLUMNS: DataColumn<Topup>[] = [
  { key: 'merchant_reference', header: 'Reference', searchable: true, sortable: false },
  {
    key: 'amount_cents',
    header: 'Amount',
    width: 120,
    numeric: true,
    sortable: false,
    // Stored in cents, so it must go through rand; money alone would show a hundred times the
    // amount.
    cell: ({ amount_cents }) => rand(amount_cents),
  },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    searchable: true,
    sortable: false,
    // Only a failed top-up is marked as needing attention; other statuses appear plain.
    cell: ({ status }) => <State needs={status === 'failed' ? 'now' : undefined}>{status}</State>,
  },
  {
    key: 'provider_mode',
    header: 'Mode',
    width: 100,
    sortable: false,
    hideOnPhone: true,
    // Null skips the upper-casing and falls through to the dash.
    cell: ({ provider_mode }) => provider_mode?.toUpperCase() ?? '—',
  },
  {
    key: 'provider_reference',
    header: 'Provider ref',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ provider_reference }) => provider_reference ?? '—',
  },
  {
    key: 'created_at',
    header: 'Created',
    width: 160,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
]

/**
 * topupsOf returns a new function on each call, so useMemo holds on to one per customer. The table
 * named in Refresh has to be the one that topupsOf reads, or the button would refresh something
 * else.
 */
function Topups({ customerId }: { customerId: string }) {
  return (
    <DataTable
      label="Top-ups"
      name="topups"
      source={useMemo(() => topupsOf(customerId), [customerId])}
      columns={TOPUP_COLUMNS}
      defaultSort={{ key: 'created_at', direction: 'desc' }}
      searchPlaceholder="Search reference or status"
      toolbar={<Refresh table="patron_wallet_topups" />}
      empty={{ title: 'No top-ups yet' }}
    />
  )
}

/**
 * Fewer columns than ticketsOf reads: the message, app version and top-up details are for the
 * dialog, which gets the whole row. No column is searchable; the list is narrowed by status
 * instead.
 */
const TICKET_COLUMNS: DataColumn<MemberTicket>[] = [
  { key: 'ticket_number', header: 'Ticket', width: 120, sortable: false },
  { key: 'subject', header: 'Subject', sortable: false },
  { key: 'category', header: 'Category', width: 120, sortable: false, hideOnPhone: true },
  {
    key: 'status',
    header: 'Status',
    width: 140,
    sortable: false,
    // Only open tickets are marked, as nobody has moved them on yet. The text is the status with
    // spaces for underscores.
    cell: ({ status }) => (
      <State needs={status === 'open' ? 'soon' : undefined}>{ticketStatusText(status)}</State>
    ),
  },
  { key: 'created_at', header: 'Created', width: 180, cell: ({ created_at }) => dateTime(created_at) },
]

/**
 * The empty value stands for no filter, and ticketsOf leaves out its status condition for it. The
 * other options follow MEMBER_TICKET_STATUSES, so a status added there appears here as well.
 */
const STATUSES: { value: TicketStatus | ''; label: string }[] = [
  { value: '', label: 'All statuses' },
  ...MEMBER_TICKET_STATUSES.map((value) => ({ value, label: ticketStatusText(value) })),
]

/**
 * Joins the filtered list with the dialog. The source depends on customer and status, so another
 * choice in the select gives the table a new source.
 */
function Tickets({ customerId }: { customerId: string }) {
  // Starts with the tickets that still wait for someone, not with all of them.
  const [status, setStatus] = useState<TicketStatus | ''>('open')
  // The row as it was when clicked. Its status is the one moveTicket expects to find, and null
  // means that the dialog is closed.
  const [ticket, setTicket] = useState<MemberTicket | null>(null)
  return (
    <>
      <DataTable
        label="Help tickets"
        name="tickets"
        source={useMemo(() => ticketsOf(customerId, status), [customerId, status])}
        columns={TICKET_COLUMNS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={setTicket}
        toolbar={
          <>
            <Select
              aria-label="Status"
              className="w-44"
              options={STATUSES}
              value={status}
              onValueChange={setStatus}
            />
            <Refresh table="patron_support_tickets" />
          </>
        }
        empty={{ title: 'No help requests in this view' }}
      />
      <TicketDialog ticket={ticket} onClose={() => setTicket(null)} />
    </>
  )
}
