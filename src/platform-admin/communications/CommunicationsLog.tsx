import { useQuery } from '@tanstack/react-query'
import { CircleCheck, CircleX, Mail } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useLocation } from 'react-router'
import { capitalised } from '@/shared/capitals'
import { count, dateTime } from '@/shared/officeText'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { Select } from '@/ui/fields/Select'
import { CountCard } from '@/ui/figures/CountCard'
import { StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { PageHeader } from '@/ui/page/PageHeader'
import { RecordFacts } from '@/ui/page/RecordFacts'
import { useAddress } from '@/ui/useAddress'
import { RefreshButton } from '../audits/RefreshButton'
import { BroadcastCard } from './BroadcastCard'
import { type LoggedMail, mailFigures, mailsSince } from './communications'

const RANGES = [
  { value: '24h', label: 'Last 24h', days: 1 },
  { value: '7d', label: 'Last 7 days', days: 7 },
  { value: '30d', label: 'Last 30 days', days: 30 },
  { value: '90d', label: 'Last 90 days', days: 90 },
]
const USUAL = RANGES[1]!
const DAY_MS = 24 * 60 * 60_000

const STATES: Record<string, { label: string; needs?: 'now' }> = {
  sent: { label: 'Sent' },
  failed: { label: 'Failed', needs: 'now' },
  pending: { label: 'Pending' },
  bounced: { label: 'Bounced', needs: 'now' },
}

const TEMPLATES: Record<string, string> = {
  address_confirmation: 'Address Confirmation',
  billing_invoice: 'Billing Invoice',
  cash_up: 'Cash-Up',
  client_welcome: 'Client Welcome',
  critical_error_alert: 'Critical Error Alert',
  customer_statement: 'Customer Statement',
  document: 'Document',
  help_transcript: 'Help Transcript',
  invitation: 'Invitation',
  marketing_outreach: 'Marketing',
  missing_phone: 'Missing Phone Number',
  new_ticket: 'New Ticket',
  password_reset: 'Password Reset',
  payment_success: 'Payment Confirmation',
  payslip: 'Payslip',
  'report-email': 'Report',
  report_failure: 'Report Not Sent',
  robot_report: 'Robot Report',
  security_notice: 'Security Notice',
  settlement_statement: 'Settlement Statement',
  subscription_suspended: 'Subscription Suspended',
  terminal_credentials: 'Terminal Credentials',
  ticket_reply: 'Ticket Reply',
  trial_drip: 'Trial Mail',
  user_welcome: 'User Welcome',
}

const templateOf = ({ template_name }: LoggedMail) => TEMPLATES[template_name ?? ''] ?? template_name

function stateOf({ status }: LoggedMail) {
  const { label, needs } = STATES[status ?? ''] ?? STATES.pending!
  return <State needs={needs}>{label}</State>
}

const COLUMNS: DataColumn<LoggedMail>[] = [
  {
    key: 'recipient_email',
    header: 'Recipient',
    width: 220,
    searchable: true,
    sortable: false,
  },
  {
    key: 'subject',
    header: 'Subject',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
  },
  {
    key: 'template_name',
    header: 'Template',
    searchable: true,
    sortable: false,
    width: 170,
    hideOnPhone: 'entirely',
    cell: templateOf,
  },
  {
    key: 'status',
    header: 'Status',
    sortable: false,
    width: 90,
    cell: stateOf,
  },
  {
    key: 'provider',
    header: 'Provider',
    sortable: false,
    width: 90,
    hideOnPhone: 'entirely',
    cell: ({ provider }) => capitalised(provider ?? ''),
  },
  {
    key: 'error_message',
    header: 'Error',
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ error_message }) =>
      error_message ? <span className="truncate text-destructive">{error_message}</span> : '—',
  },
  {
    key: 'created_at',
    header: 'Sent At',
    width: 150,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
]

const FILTERS: DataFilter<LoggedMail>[] = [
  {
    key: 'status',
    label: 'Status',
    kind: 'choice',
    options: ['sent', 'failed', 'pending', 'bounced'].map((value) => ({
      value,
      label: STATES[value]!.label,
    })),
  },
  {
    key: 'template_name',
    label: 'Template',
    kind: 'choice',
    options: Object.entries(TEMPLATES).map(([value, label]) => ({ value, label })),
  },
]

const TABLE = 'mails'
const STATUS_FILTER = `${TABLE}.filter.status`

/** What the platform has mailed and what became of it, and notices for everybody. */
export default function CommunicationsLog() {
  const [address, change] = useAddress()
  const { pathname } = useLocation()
  const [opened, open] = useState<LoggedMail | null>(null)
  const range = RANGES.find(({ value }) => value === address.get('range')) ?? USUAL
  // One moment for all pages of the list: else its rows would shift while it is scrolled.
  const since = useMemo(() => new Date(Date.now() - range.days * DAY_MS).toISOString(), [range])
  const source = useMemo(() => mailsSince(since), [since])
  const { data: figures, isError } = useQuery(mailFigures(since))

  const listAt = (status?: string) => {
    const params = new URLSearchParams(address)
    if (status) params.set(STATUS_FILTER, status)
    else params.delete(STATUS_FILTER)
    return `${pathname}?${params}`
  }
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader title="Communications" />
      <BroadcastCard />
      <StatRow>
        <CountCard
          label="Total Emails"
          icon={Mail}
          failed={isError}
          count={figures?.total}
          sub={range.label}
          to={listAt()}
        />
        <CountCard
          label="Sent Successfully"
          icon={CircleCheck}
          color="success"
          failed={isError}
          count={figures?.sent}
          sub={range.label}
          to={listAt('sent')}
        />
        <CountCard
          label="Failed"
          icon={CircleX}
          color="destructive"
          failed={isError}
          count={figures?.failed}
          sub={figures && `Bounced: ${count(figures.bounced)}`}
          to={listAt('failed')}
        />
      </StatRow>
      <DataTable
        label="Email Log"
        named
        note="All outbound emails sent by the platform"
        name={TABLE}
        source={source}
        columns={COLUMNS}
        filters={FILTERS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        searchPlaceholder="Search by email, subject..."
        onRowClick={open}
        toolbar={
          <>
            <Select
              aria-label="Time Range"
              className="h-control-sm w-36"
              options={RANGES}
              value={range.value}
              onValueChange={(next) =>
                change((params) =>
                  next === USUAL.value ? params.delete('range') : params.set('range', next),
                )
              }
            />
            <RefreshButton tables={['email_audit_log']} />
          </>
        }
        empty={{
          icon: Mail,
          title: 'No emails found',
          description: 'Emails will appear here once they are sent by the system.',
        }}
      />
      {opened && (
        <RecordFacts
          title={opened.subject || '(no subject)'}
          text={opened.error_message}
          onClose={() => open(null)}
          facts={[
            { label: 'Recipient', value: opened.recipient_email },
            { label: 'Template', value: templateOf(opened) },
            { label: 'Status', value: stateOf(opened) },
            { label: 'Provider', value: capitalised(opened.provider ?? '—') },
            { label: 'Sent At', value: dateTime(opened.created_at) },
          ]}
        />
      )}
    </div>
  )
}
