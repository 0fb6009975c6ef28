import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { count, dateTime } from '@/shared/officeText'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import {
  AI_BILLING_LOOKBACK_DAYS,
  aiBilling,
  aiBillingFile,
  type BilledCall,
  billedCalls,
  type FeatureSpend,
  type TenantSpend,
} from './aiBilling'

const MINUTE_MS = 60_000
const DAYS = `(${AI_BILLING_LOOKBACK_DAYS} days)`

const FEATURE_COLUMNS: DataColumn<FeatureSpend>[] = [
  { key: 'id', header: 'Feature' },
  { key: 'calls', header: 'Calls', numeric: true, width: 96, cell: ({ calls }) => count(calls) },
  { key: 'units', header: 'Units', numeric: true, width: 96, cell: ({ units }) => count(units) },
  {
    key: 'last_seen',
    header: 'Last seen',
    width: 150,
    hideOnPhone: true,
    cell: ({ last_seen }) => dateTime(last_seen),
  },
]

const TENANT_COLUMNS: DataColumn<TenantSpend>[] = [
  { key: 'name', header: 'Tenant' },
  { key: 'calls', header: 'Calls', numeric: true, width: 96, cell: ({ calls }) => count(calls) },
  { key: 'units', header: 'Units', numeric: true, width: 96, cell: ({ units }) => count(units) },
  {
    key: 'top_feature',
    header: 'Top feature',
    hideOnPhone: true,
    cell: ({ top_feature, top_units }) => (top_feature ? `${top_feature} (${count(top_units)})` : '—'),
  },
]

const CALL_COLUMNS: DataColumn<BilledCall>[] = [
  {
    key: 'occurred_at',
    header: 'When',
    width: 150,
    cell: ({ occurred_at }) => dateTime(occurred_at),
  },
  {
    key: 'feature',
    header: 'Feature',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ feature }) => <span className="truncate">{feature ?? '—'}</span>,
  },
  {
    key: 'status',
    header: 'Status',
    width: 80,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ status }) => <State needs={status === 'error' ? 'now' : undefined}>{status}</State>,
  },
  {
    key: 'tenant_name',
    header: 'Tenant',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ tenant_name }) => <span className="truncate">{tenant_name ?? '—'}</span>,
  },
  {
    key: 'user_words',
    header: 'User',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ user_words }) => (
      <span className="truncate" title={user_words ?? undefined}>
        {user_words || <i>anonymous</i>}
      </span>
    ),
  },
  {
    key: 'caller_ip',
    header: 'IP',
    width: 136,
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ caller_ip }) => <span className="truncate">{caller_ip ?? '—'}</span>,
  },
  {
    key: 'units',
    header: 'Units',
    numeric: true,
    width: 64,
    sortable: false,
    cell: ({ units }) => count(units ?? 1),
  },
  {
    key: 'metadata_text',
    header: 'Metadata',
    width: 120,
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ metadata_text }) => (
      <span className="truncate font-mono text-xs" title={metadata_text ?? undefined}>
        {metadata_text ?? '—'}
      </span>
    ),
  },
]

/** Which function, company and person used the AI services, down to the single call. */
export function AiBillingItemizedPanel() {
  const { data, error, refetch } = useQuery({ ...aiBilling, refetchInterval: MINUTE_MS })
  if (error) return <LoadError what="The AI billing" error={error} onRetry={refetch} />
  if (!data) return <Skeleton className="h-96" />
  const { calls, billed_units, features, tenants, since } = data
  return (
    <div className="flex flex-col gap-4">
      <div className="grid gap-4 xl:grid-cols-2">
        <Section title={`AI spend by feature ${DAYS}`} note="Which edge function is burning the credits">
          <DataTable
            bare
            inAddress={false}
            label="AI spend by feature"
            rows={features.filter((feature) => feature.calls > 0)}
            columns={FEATURE_COLUMNS}
            className="max-h-80"
            empty={{ title: 'No AI calls in window.' }}
          />
        </Section>
        <Section title={`AI spend by tenant ${DAYS}`} note="Who is burning the credits">
          <DataTable
            bare
            inAddress={false}
            label="AI spend by tenant"
            rows={tenants.filter((tenant) => tenant.calls > 0)}
            columns={TENANT_COLUMNS}
            className="max-h-80"
            empty={{ title: 'No tenant-billed AI calls in window.' }}
          />
        </Section>
      </div>
      <Section
        title={`Itemized AI billing — line by line ${DAYS}`}
        note={`${count(calls)} calls · ${count(billed_units)} billed units. Each row = one AI gateway call with the user, IP, feature, and metadata that triggered it.`}
      >
        <BilledCalls since={since} features={features} tenants={tenants} />
      </Section>
    </div>
  )
}

interface BilledCallsProps {
  since: string
  features: readonly FeatureSpend[]
  tenants: readonly TenantSpend[]
}

function BilledCalls({ since, features, tenants }: BilledCallsProps) {
  // The figures are read each minute; a list that began anew with them would lose its place.
  const [first] = useState(since)
  const filters = useMemo(
    (): DataFilter<BilledCall>[] => [
      {
        key: 'feature_key',
        label: 'Feature',
        kind: 'choice',
        options: features.map(({ id }) => ({ value: id, label: id })).sort(byLabel),
      },
      {
        key: 'tenant_id',
        label: 'Tenant',
        kind: 'choice',
        options: tenants.map(({ id, name }) => ({ value: id, label: name })).sort(byLabel),
      },
    ],
    [features, tenants],
  )
  return (
    <DataTable
      name="calls"
      label="Itemized AI billing"
      source={useMemo(() => billedCalls(first), [first])}
      columns={CALL_COLUMNS}
      filters={filters}
      defaultSort={{ key: 'occurred_at', direction: 'desc' }}
      searchPlaceholder="Search user, email, IP, metadata…"
      file={aiBillingFile}
      noMatch="No rows match current filters."
      empty={{ title: 'No AI calls in window.' }}
    />
  )
}

const byLabel = (one: { label: string }, other: { label: string }) => one.label.localeCompare(other.label)
