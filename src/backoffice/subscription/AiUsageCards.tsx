import { useQuery } from '@tanstack/react-query'
import { formatDistanceToNow } from 'date-fns'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { figure } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Section } from '@/ui/page/Section'
import { type AiUsage, readAiUsage, shareText, unitsOf, usageByTenant, usageLabelOf } from './aiUsage'

type FeatureRow = AiUsage & { id: string }

const shareColumn = (total: number) => ({
  key: 'share',
  header: '% of total',
  width: 100,
  numeric: true,
  hideOnPhone: true,
  value: ({ units }: { units: number }) => units,
  cell: ({ units }: { units: number }) => shareText(units, total),
})

const featureColumns = (total: number): DataColumn<FeatureRow>[] => [
  {
    key: 'feature',
    header: 'Feature',
    value: ({ feature }) => usageLabelOf(feature).label,
    cell: ({ feature }) => {
      const { label, note } = usageLabelOf(feature)
      return (
        <>
          {label}
          {note && <span className="block text-muted-foreground text-xs">{note}</span>}
        </>
      )
    },
  },
  { key: 'calls', header: 'Calls', width: 90, numeric: true, hideOnPhone: true },
  { key: 'units', header: 'Units', width: 90, numeric: true, cell: ({ units }) => figure(units) },
  shareColumn(total),
  {
    key: 'last_call',
    header: 'Last call',
    width: 140,
    hideOnPhone: true,
    cell: ({ last_call }) => formatDistanceToNow(last_call, { addSuffix: true }),
  },
  {
    key: 'kind',
    header: 'Type',
    width: 100,
    hideOnPhone: true,
    value: ({ feature }) => (usageLabelOf(feature).kind === 'essential' ? 'Essential' : 'Optional'),
  },
]

/** What the company has asked of the assistants and readers. */
export function AiUsageByFeatureCard() {
  const { tenantId } = usePortalContext().context
  const { data, error, refetch } = useQuery({
    queryKey: ['ai-usage-by-feature', tenantId],
    queryFn: () => readAiUsage(tenantId),
    enabled: Boolean(tenantId),
  })
  const rows = tenantId ? data?.map((row) => ({ ...row, id: row.feature })) : []
  const total = unitsOf(rows ?? [])
  return (
    <Section
      title="AI usage by feature — last 30 days"
      note={total > 0 && `Total AI calls: ${figure(total)}`}
    >
      <DataTable
        label="AI usage by feature"
        rows={rows}
        error={error}
        onRetry={refetch}
        columns={featureColumns(total)}
        empty={{ title: 'No AI calls recorded in the last 30 days.' }}
      />
      {total > 0 && (
        <p className="mt-2 text-muted-foreground text-xs">
          Tip: "Optional" features can be reduced or turned off without affecting day-to-day operations.
          Release notes and deployment announcements no longer use AI — they're generated from templates.
        </p>
      )}
    </Section>
  )
}

type TenantRow = ReturnType<typeof usageByTenant>[number]

const tenantColumns = (total: number): DataColumn<TenantRow>[] => [
  { key: 'name', header: 'Tenant' },
  { key: 'calls', header: 'Calls', width: 90, numeric: true, hideOnPhone: true },
  { key: 'units', header: 'Units', width: 90, numeric: true, cell: ({ units }) => figure(units) },
  shareColumn(total),
  { key: 'topFeature', header: 'Top feature', width: 240, hideOnPhone: true },
]

/** For the operator: who uses most. */
export function AiUsageByTenantCard() {
  const { data, error, refetch } = useQuery({
    queryKey: ['ai-usage-by-tenant-30d'],
    queryFn: async () => usageByTenant(await readAiUsage()),
  })
  const total = unitsOf(data ?? [])
  return (
    <Section
      title="AI usage by tenant — last 30 days"
      note={total > 0 && `Total AI calls across all tenants: ${figure(total)}`}
    >
      <DataTable
        label="AI usage by tenant"
        name="tenants"
        rows={data}
        error={error}
        onRetry={refetch}
        columns={tenantColumns(total)}
        empty={{ title: 'No AI usage recorded across any tenant in the last 30 days.' }}
      />
      {total > 0 && (
        <p className="mt-2 text-muted-foreground text-xs">
          Tenants at the top are your biggest AI consumers. Investigate if their usage exceeds plan quota
          expectations.
        </p>
      )}
    </Section>
  )
}
