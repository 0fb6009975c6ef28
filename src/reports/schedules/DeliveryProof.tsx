import { useQuery } from '@tanstack/react-query'
import { formatDistanceToNow } from 'date-fns'
import { useMemo, useState } from 'react'
import { counted } from '@/shared/counted'
import { copyText } from '@/shared/files'
import { dateTime } from '@/shared/officeText'
import { Alert } from '@/ui/Alert'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { useSave } from '@/ui/record/useSave'
import { Section } from '@/ui/Section'
import { Select } from '@/ui/Select'
import { State } from '@/ui/State'
import { notify } from '@/ui/toast'
import { checkProofs, deliveriesOf, gapsOf, type Proof, proofsOf, triageOf } from './deliveries'
import { scheduledReportName } from './scheduledReports'
import { runsOf } from './schedules'

const HOUR_MS = 3_600_000

const WINDOWS = [
  { value: '6', label: 'Last 6h' },
  { value: '24', label: 'Last 24h' },
  { value: '72', label: 'Last 3 days' },
  { value: '168', label: 'Last 7 days' },
] as const

const NEEDS = {
  Verified: undefined,
  'Sent (unverified)': 'soon',
  'Audit Missing': 'now',
  Failed: 'now',
} as const

type Verdict = keyof typeof NEEDS

const columnsOf = (verdictOf: (proof: Proof) => Verdict): DataColumn<Proof>[] => [
  { key: 'email', header: 'Recipient', searchable: true },
  {
    key: 'started_at',
    header: 'Sent',
    width: 156,
    hideOnPhone: true,
    cell: ({ started_at }) => dateTime(started_at),
  },
  {
    key: 'report_key',
    header: 'Report',
    hideOnPhone: true,
    searchable: true,
    value: ({ report_key }) => scheduledReportName(report_key),
    cell: ({ report_key }) => scheduledReportName(report_key),
  },
  {
    key: 'verified',
    header: 'Verified',
    width: 150,
    value: verdictOf,
    cell: (proof) => {
      const verdict = verdictOf(proof)
      return (
        <span title={proof.error}>
          <State needs={NEEDS[verdict]}>{verdict}</State>
        </span>
      )
    },
  },
  {
    key: 'message_id',
    header: 'Message ID',
    width: 100,
    hideOnPhone: 'entirely',
    cell: ({ message_id }) => message_id ?? '—',
  },
  {
    key: 'confirmed_at',
    header: 'Logged At',
    width: 150,
    hideOnPhone: 'entirely',
    cell: ({ confirmed_at }) => dateTime(confirmed_at),
  },
]

async function copySearch({ subject }: Proof) {
  const search = `subject:"${subject}"`
  if (await copyText(search)) notify.success('Gmail search query copied')
  else notify.error('Copy failed', { description: `Search for ${search}` })
}

/** Whether each mail was handed to the sending service. Where it was and nobody has it, his mailbox has filed it away. */
export function DeliveryProof({ tenantId }: { tenantId: string }) {
  const [hours, setHours] = useState<(typeof WINDOWS)[number]['value']>('24')
  const runs = useQuery(runsOf(tenantId))
  const deliveries = useQuery(deliveriesOf(tenantId))
  const gaps = useQuery({ ...gapsOf(tenantId, Number(hours)), enabled: false })
  const proofs = useMemo(() => {
    if (!runs.data || !deliveries.data) return undefined
    const since = Date.now() - Number(hours) * HOUR_MS
    return proofsOf(
      runs.data.filter(({ started_at }) => Date.parse(started_at) >= since),
      deliveries.data,
    )
  }, [runs.data, deliveries.data, hours])
  const columns = useMemo(() => {
    const missing = new Set(gaps.data?.map(({ run_id, recipient_email }) => `${run_id} ${recipient_email}`))
    return columnsOf(({ id, status, confirmed_at }) => {
      if (confirmed_at) return 'Verified'
      if (status !== 'sent') return 'Failed'
      return missing.has(id) ? 'Audit Missing' : 'Sent (unverified)'
    })
  }, [gaps.data])
  const checking = useSave(checkProofs, {
    success: (found) =>
      found > 0 ? `${counted(found, 'audit gap')} found — alerts raised` : 'No audit gaps detected',
    failure: 'Audit gap check failed',
    onSaved: () => gaps.refetch(),
  })
  const isChecking = checking.isPending || gaps.isFetching
  return (
    <div className="grid grid-cols-1 gap-4">
      <Alert title="Email not in your inbox?">
        Reports come with an attached file, which some mailboxes put into Spam or Promotions. Search all
        folders for the report's name, and mark the message as "Not spam". "Verified" means that the mail
        service has taken it.
      </Alert>
      <Triage proofs={proofs ?? []} />
      <DataTable
        label="Delivery Proof"
        named
        name="proofs"
        rows={proofs}
        error={runs.error ?? deliveries.error}
        onRetry={() => Promise.all([runs.refetch(), deliveries.refetch()])}
        columns={columns}
        rowButtons={['Copy Gmail search']}
        rowMenu={(proof) => [
          { label: 'Copy Gmail search', inRow: true, onSelect: () => void copySearch(proof) },
        ]}
        toolbar={
          <>
            <Select
              aria-label="Window"
              className="h-control-sm w-32"
              options={WINDOWS}
              value={hours}
              onValueChange={setHours}
            />
            <Button size="sm" variant="outline" disabled={isChecking} onClick={() => void gaps.refetch()}>
              Quick Scan
            </Button>
            <Button
              size="sm"
              variant="outline"
              disabled={isChecking}
              onClick={() => checking.mutate(undefined)}
            >
              Run Full Check + Raise Alerts
            </Button>
          </>
        }
        empty={{ title: 'No scheduled runs in this window' }}
      />
      <p role="status" className="text-muted-foreground text-xs">
        {isChecking
          ? 'Looking for sent mails that the log of mails lacks…'
          : gaps.error
            ? 'The last check for audit gaps failed.'
            : gaps.data
              ? `Last checked ${formatDistanceToNow(gaps.dataUpdatedAt, { addSuffix: true })} · ${counted(gaps.data.length, 'gap')}`
              : 'Not yet checked for audit gaps.'}
      </p>
    </div>
  )
}

function Triage({ proofs }: { proofs: readonly Proof[] }) {
  const runs = useMemo(() => triageOf(proofs), [proofs])
  if (runs.length === 0) return null
  return (
    <Section
      title="Inbox Triage"
      note="The other addresses of these reports may have a mistake in them, or a filter in their way."
    >
      <ul className="divide-y">
        {runs.map((run) => (
          <li key={run[0]!.run_id} className="py-2">
            <p>
              {scheduledReportName(run[0]!.report_key)}, {dateTime(run[0]!.started_at)}:{' '}
              {run.filter(({ confirmed_at }) => confirmed_at).length}/{run.length} recipients verified
            </p>
            <p className="wrap-anywhere text-muted-foreground">
              Not verified:{' '}
              {run
                .filter(({ confirmed_at }) => !confirmed_at)
                .map(({ email }) => email)
                .join(', ')}
            </p>
          </li>
        ))}
      </ul>
    </Section>
  )
}
