import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { copyText } from '@/shared/files'
import { count, dateTime } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { type AddressHealth, type Delivery, deliveriesOf, healthOf, traceOf, utc } from './deliveries'
import { PanelHead } from './PanelHead'

const HEALTH = {
  critical: <State needs="now">Critical</State>,
  warning: <State needs="soon">Warning</State>,
  healthy: <State>Healthy</State>,
}

const figure = (
  key: 'sent' | 'failed' | 'dlq' | 'recentFailures',
  header: string,
): DataColumn<AddressHealth> => ({
  key,
  header,
  width: 90,
  numeric: true,
  hideOnPhone: 'entirely',
  cell: (row) => count(row[key]),
})

const ADDRESSES: DataColumn<AddressHealth>[] = [
  { key: 'email', header: 'Recipient', searchable: true },
  { key: 'health', header: 'Health', width: 110, cell: ({ health }) => HEALTH[health] },
  {
    key: 'successRate',
    header: 'Success',
    width: 90,
    numeric: true,
    hideOnPhone: true,
    cell: ({ successRate }) => `${successRate}%`,
  },
  figure('sent', 'Sent'),
  figure('failed', 'Failed'),
  figure('dlq', 'DLQ'),
  figure('recentFailures', '7d Fails'),
  {
    key: 'lastSeen',
    header: 'Last activity',
    width: 170,
    hideOnPhone: 'entirely',
    cell: ({ lastSeen }) => dateTime(lastSeen),
  },
]

const MAILS: DataColumn<Delivery>[] = [
  { key: 'recipient_email', header: 'Recipient', searchable: true },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    cell: ({ status }) => (
      <State needs={['sent', 'pending'].includes(status ?? '') ? undefined : 'now'}>{status}</State>
    ),
  },
  {
    key: 'resend_id',
    header: 'Resend ID',
    width: 150,
    hideOnPhone: 'entirely',
    cell: ({ resend_id }) =>
      resend_id ? <span title={resend_id}>{`${resend_id.slice(0, 8)}…${resend_id.slice(-4)}`}</span> : '—',
  },
  {
    key: 'created_at',
    header: 'Sent (UTC)',
    width: 190,
    hideOnPhone: true,
    cell: ({ created_at }) => utc(created_at),
  },
]

async function copyTrace(mail: Delivery) {
  if (await copyText(traceOf(mail)))
    notify.success('Copied to clipboard', { description: 'Send this trace to the mail admin.' })
  else notify.error('Copy failed', { description: 'Select the trace manually.' })
}

/** An address that was looked for in one of the lists is found in the other too. */
const FOUND_IN_BOTH = { name: 'mails', searchPlaceholder: 'Filter by email…' }

/** Which addresses the mails reach, and how to find one that never came. */
export function DeliveryHealth({ tenantId }: { tenantId: string }) {
  const { data: mails, error, refetch, isFetching } = useQuery(deliveriesOf(tenantId))
  const addresses = useMemo(() => mails && healthOf(mails), [mails])
  const of = (health: AddressHealth['health']) =>
    count(addresses?.filter((address) => address.health === health).length)
  return (
    <div className="grid grid-cols-1 gap-4">
      <PanelHead
        title="Recipient Delivery Health & Admin Trace"
        note="Per-recipient success rates over the last 30 days. Use the trace button to generate a copy-ready ticket for the recipient's mail admin (M365 / Google Workspace)."
        isLoading={isFetching}
        onRefresh={refetch}
      />
      <StatRow>
        <StatCard label="Recipients" value={count(addresses?.length)} sub="Of the last 30 days" />
        <StatCard label="Healthy" value={of('healthy')} sub="95% and more arrive" />
        <StatCard label="Warning" value={of('warning')} sub="Failures within a week" />
        <StatCard label="Critical" value={of('critical')} sub="Less than 80% arrive" />
      </StatRow>
      <TabbedSections
        tabs={[
          {
            value: 'health',
            label: 'Per-Recipient Health',
            content: (
              <DataTable
                label="Per-Recipient Health"
                {...FOUND_IN_BOTH}
                rows={addresses}
                error={error}
                onRetry={refetch}
                columns={ADDRESSES}
                empty={{ title: 'No recipient activity in the last 30 days.' }}
              />
            ),
          },
          {
            value: 'trace',
            label: 'Admin Trace Helper',
            content: (
              <div className="grid grid-cols-1 gap-4">
                <Alert>
                  <p>
                    Click <b>Copy trace</b> on any send to generate a ready-to-paste email for the recipient's
                    mail administrator. Includes Resend message ID and exact UTC timestamp — the two values
                    most mail admins need to locate the message in their quarantine, message trace, or
                    transport rules.
                  </p>
                </Alert>
                <DataTable
                  label="Sent mails"
                  {...FOUND_IN_BOTH}
                  rows={mails}
                  error={error}
                  onRetry={refetch}
                  columns={MAILS}
                  rowButtons={['Copy trace']}
                  rowMenu={(mail) => [
                    { label: 'Copy trace', inRow: true, onSelect: () => void copyTrace(mail) },
                  ]}
                  empty={{ title: 'No sends found.' }}
                />
              </div>
            ),
          },
        ]}
      />
    </div>
  )
}
