import { useQuery } from '@tanstack/react-query'
import { formatDistanceToNow } from 'date-fns'
import { Info } from 'lucide-react'
import { useMemo, useState } from 'react'
import { counted } from '@/shared/counted'
import { copyText } from '@/shared/files'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Select } from '@/ui/fields/Select'
import { Progress } from '@/ui/figures/Progress'
import { State } from '@/ui/figures/State'
import { Tooltip } from '@/ui/layers/Tooltip'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import { checkProofs, deliveriesOf, gapsOf, type Proof, proofsOf, triageOf } from './deliveries'
import { PanelHead } from './PanelHead'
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

const MISSING =
  'Runner reported success but no row landed in email_audit_log within the expected window. An automated alert was raised in error_logs with this message ID.'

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
        <span title={verdict === 'Audit Missing' ? MISSING : proof.error}>
          <State needs={NEEDS[verdict]}>{verdict}</State>
        </span>
      )
    },
  },
  {
    key: 'message_id',
    header: 'Resend ID',
    width: 100,
    hideOnPhone: 'entirely',
    cell: ({ message_id }) => message_id ?? '—',
  },
  {
    key: 'confirmed_at',
    header: 'Audit Logged At',
    width: 150,
    hideOnPhone: 'entirely',
    cell: ({ confirmed_at }) => dateTime(confirmed_at),
  },
]

const searchFor = (subject: string) => `subject:"${subject}"`

async function copySearch({ subject }: Proof) {
  const search = searchFor(subject)
  if (await copyText(search)) notify.success('Gmail search query copied')
  else notify.error('Copy failed', { description: `Search for ${search}` })
}

const VERIFIED =
  '"Verified" means we found a matching row in our delivery audit log (with a Resend message ID). Missing = the runner reported success but the audit log never recorded a row — an automated alert is also raised in error logs.'

/** Whether each mail was handed to the sending service. Where it was and nobody has it, his mailbox has filed it away. */
export function DeliveryProof({ tenantId }: { tenantId: string }) {
  const [hours, setHours] = useState<(typeof WINDOWS)[number]['value']>('24')
  const runs = useQuery(runsOf(tenantId))
  const deliveries = useQuery(deliveriesOf(tenantId))
  const readAgain = () => Promise.all([runs.refetch(), deliveries.refetch()])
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
      <PanelHead
        title="Delivery Proof"
        isLoading={runs.isFetching || deliveries.isFetching}
        onRefresh={readAgain}
      />
      <Alert title="Email not in your inbox?">
        <p>
          Scheduled report emails contain a PDF attachment, which often gets routed by Gmail / Outlook into{' '}
          <b>Spam</b> or <b>Promotions</b>. Search your full mailbox (including those folders) for:{' '}
          <code className="wrap-anywhere rounded-sm bg-foreground/7 px-1">
            {searchFor(proofs?.[0]?.subject ?? 'Branch Performance Summary')}
          </code>{' '}
          Mark the message as "Not spam" / move to Inbox so future deliveries land directly. The "Verified"
          column below confirms our system successfully handed the email to the delivery provider.
        </p>
      </Alert>
      <Section
        title="Audit Gap Check"
        note={`Scans scheduled report runs in the last ${hours}h for missing email_audit_log entries and raises alerts in error_logs.`}
        action={<State>On-demand</State>}
      >
        {isChecking && <Progress label="Audit gap check" value={null} className="mb-3" />}
        <div className="flex flex-wrap items-center gap-2">
          <Button size="sm" variant="outline" disabled={isChecking} onClick={() => void gaps.refetch()}>
            {gaps.isFetching ? 'Scanning…' : 'Quick Scan'}
          </Button>
          <Button
            size="sm"
            variant="outline"
            disabled={isChecking}
            onClick={() => checking.mutate(undefined)}
          >
            {checking.isPending ? 'Running full check…' : 'Run Full Check + Raise Alerts'}
          </Button>
          <p role="status" className="text-muted-foreground text-xs">
            {!isChecking && <Checked gaps={gaps.data?.length} at={gaps.dataUpdatedAt} error={gaps.error} />}
          </p>
        </div>
      </Section>
      <Triage proofs={proofs ?? []} />
      <DataTable
        label="Delivery Proof"
        named
        name="proofs"
        rows={proofs}
        error={runs.error ?? deliveries.error}
        onRetry={readAgain}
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
            <Tooltip content={VERIFIED}>
              <button
                type="button"
                aria-label="What “Verified” and “Missing” mean"
                className="focus-ring touch-area rounded-sm text-muted-foreground"
              >
                <Info aria-hidden className="size-4" />
              </button>
            </Tooltip>
          </>
        }
        empty={{ title: 'No scheduled runs in this window' }}
      />
    </div>
  )
}

interface CheckedProps {
  gaps: number | undefined
  at: number
  error: unknown
}

function Checked({ gaps, at, error }: CheckedProps) {
  if (error) return 'The last check for audit gaps failed.'
  if (gaps === undefined) return 'Not yet checked this session'
  return (
    <>
      Last checked {formatDistanceToNow(at, { addSuffix: true })} ·{' '}
      <span className={gaps > 0 ? 'text-destructive' : 'text-success'}>{counted(gaps, 'gap')}</span>
    </>
  )
}

function Triage({ proofs }: { proofs: readonly Proof[] }) {
  const runs = useMemo(() => triageOf(proofs), [proofs])
  if (runs.length === 0) return null
  return (
    <Section title="Inbox Triage — likely mailbox filtering">
      <ul className="divide-y">
        {runs.map((run) => (
          <li key={run[0]!.run_id} className="py-2">
            <p>
              {scheduledReportName(run[0]!.report_key)}, {dateTime(run[0]!.started_at)}:{' '}
              {run.filter(({ confirmed_at }) => confirmed_at).length}/{run.length} recipients verified —
              others may be in spam, blocked by a corporate filter, or have a typo'd address.
            </p>
            <p className="mt-1 flex flex-wrap gap-1">
              {run.map(({ id, email, confirmed_at }) => (
                <State key={id} tone={confirmed_at ? 'success' : 'destructive'}>
                  {`${email} ${confirmed_at ? '✓' : '?'}`}
                </State>
              ))}
            </p>
          </li>
        ))}
      </ul>
    </Section>
  )
}
