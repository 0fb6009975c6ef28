import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { type ComponentProps, useState } from 'react'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { FilterChip } from '@/ui/figures/FilterChip'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { AiCallsDialog } from './AiCallsDialog'
import {
  AI_USAGE_WINDOWS,
  type AiUsage,
  aiUsage,
  bucketKey,
  type Drill,
  featureLabel,
  isHigh,
  isHourly,
  type Narrowed,
  share,
  type TenantUsage,
  tenantName,
  USUAL_HOURS,
} from './aiUsage'

const MINUTE_MS = 60_000

/** Which companies and features call the AI functions, and when. */
export function AiUsageDetailPanel() {
  const [hours, setHours] = useState(USUAL_HOURS)
  const [narrowed, narrow] = useState<Narrowed>({})
  const { data, error, refetch } = useQuery({
    ...aiUsage(hours, narrowed),
    refetchInterval: MINUTE_MS,
    placeholderData: keepPreviousData,
  })
  if (error) return <LoadError what="The AI usage" error={error} onRetry={refetch} />
  return (
    <div className="flex flex-col gap-4">
      <SegmentedToggle
        label="Time range"
        options={AI_USAGE_WINDOWS}
        value={hours}
        onChange={(chosen) => {
          setHours(chosen)
          narrow({})
        }}
      />
      {data ? (
        <Usage usage={data} hours={hours} narrowed={narrowed} onNarrow={narrow} />
      ) : (
        <Skeleton className="h-96" />
      )}
    </div>
  )
}

interface UsageProps {
  usage: AiUsage
  hours: number
  narrowed: Narrowed
  onNarrow: (narrowed: Narrowed) => void
}

function Usage({ usage, hours, narrowed, onNarrow }: UsageProps) {
  const { since, tenants, features, buckets, units: total } = usage
  const [drill, setDrill] = useState<Drill | null>(null)
  const window = `(last ${AI_USAGE_WINDOWS.find(({ value }) => value === hours)?.label ?? `${hours}h`})`
  const unit = isHourly(hours) ? 'hour' : 'day'
  const { tenant, feature } = narrowed
  const chosen = tenants.find(({ id }) => id === tenant)
  const ofTenant = chosen ? ` — ${tenantName(chosen)}` : ''
  const untagged = features.find(({ id }) => id === 'unknown')?.units ?? 0
  const most = Math.max(0, ...buckets.map(({ units }) => units))

  const chooseFeature = (id: string) => onNarrow({ ...narrowed, feature: feature === id ? undefined : id })
  const heat = (units: number) => (isHigh(units, hours) ? 'now' : undefined)
  const mark = (isChosen: boolean) => cn('truncate', isChosen && 'font-semibold')

  const inspectPeak = (row: TenantUsage) =>
    setDrill({
      tenant: row.id,
      bucket: row.peak,
      since,
      calls: row.peak_calls,
      units: row.peak_units,
      title: `${tenantName(row)} — ${bucketKey(row.peak, hours)}`,
    })

  const tenantColumns: DataColumn<TenantUsage>[] = [
    {
      key: 'name',
      header: 'Tenant',
      value: tenantName,
      searchable: true,
      cell: (row) => <span className={mark(row.id === tenant)}>{tenantName(row)}</span>,
    },
    { key: 'calls', header: 'Calls', numeric: true, width: 96, hideOnPhone: 'entirely', cell: calls },
    { key: 'units', header: 'Units', numeric: true, width: 96, cell: units },
    {
      key: 'share',
      header: '% of total',
      numeric: true,
      width: 100,
      hideOnPhone: 'entirely',
      value: (row) => row.units / total,
      cell: (row) => share(row.units, total),
    },
    {
      key: 'top_feature',
      header: 'Top feature',
      hideOnPhone: true,
      value: (row) => `${featureLabel(row.top_feature)} (${count(row.top_units)})`,
      cell: (row) => (
        <InCell title="Filter by this feature" onClick={() => chooseFeature(row.top_feature)}>
          {featureLabel(row.top_feature)} ({count(row.top_units)})
        </InCell>
      ),
    },
    {
      key: 'peak_units',
      header: isHourly(hours) ? 'Peak hour' : 'Biggest day',
      width: isHourly(hours) ? 220 : 180,
      hideOnPhone: 'entirely',
      cell: (row) => (
        <InCell title={`Calls of this ${unit}`} onClick={() => inspectPeak(row)}>
          <State needs={heat(row.peak_units)}>
            {bucketKey(row.peak, hours)} · {count(row.peak_units)}
          </State>
        </InCell>
      ),
    },
  ]
  return (
    <>
      {untagged > 0 && (
        <Alert variant="warning" title={`${count(untagged)} AI calls have no feature tag`}>
          Legacy logger calls. Fixed — new calls are tagged. Click any tenant, feature, or {unit} below to
          drill into the raw calls.
        </Alert>
      )}
      {(tenant || feature) && (
        <div className="flex flex-wrap items-center gap-2">
          Filtering by:
          {tenant && (
            <FilterChip
              label="Tenant"
              value={chosen ? tenantName(chosen) : tenant.slice(0, 8)}
              onRemove={() => onNarrow({ feature })}
            />
          )}
          {feature && (
            <FilterChip label="Feature" value={featureLabel(feature)} onRemove={() => onNarrow({ tenant })} />
          )}
          <Button size="sm" variant="ghost" onClick={() => onNarrow({})}>
            Clear all
          </Button>
        </div>
      )}
      <Section
        title={`AI usage by tenant ${window}`}
        note={`Click a row to filter the feature & timeline tables. Click the spike badge to see exactly which calls happened in that ${unit}.`}
      >
        <DataTable
          inAddress={false}
          label="AI usage by tenant"
          rows={tenants}
          columns={tenantColumns}
          onRowClick={({ id }) => onNarrow({ ...narrowed, tenant: tenant === id ? undefined : id })}
          rowButtons={['Inspect']}
          rowMenu={(row) => [
            {
              label: 'Inspect',
              inRow: true,
              onSelect: () =>
                setDrill({
                  tenant: row.id,
                  since,
                  calls: row.calls,
                  units: row.units,
                  title: tenantName(row),
                }),
            },
          ]}
          searchPlaceholder="Search tenant…"
          className="max-h-96"
          empty={{ title: 'No AI calls in this time' }}
        />
      </Section>
      <div className="grid gap-4 xl:grid-cols-2">
        <Section
          title={`AI usage by feature ${window}${ofTenant}`}
          note="Click a feature to filter the timeline and see exactly when it was called."
        >
          <DataTable
            bare
            inAddress={false}
            label="AI usage by feature"
            rows={features}
            columns={[
              {
                key: 'id',
                header: 'Feature',
                value: ({ id }) => featureLabel(id),
                cell: ({ id }) => <span className={mark(id === feature)}>{featureLabel(id)}</span>,
              },
              { key: 'calls', header: 'Calls', numeric: true, width: 96, cell: calls },
              { key: 'units', header: 'Units', numeric: true, width: 96, cell: units },
            ]}
            onRowClick={({ id }) => chooseFeature(id)}
            rowButtons={['Inspect']}
            rowMenu={({ id, calls, units }) => [
              {
                label: 'Inspect',
                inRow: true,
                onSelect: () =>
                  setDrill({ tenant, feature: id, since, calls, units, title: featureLabel(id) + ofTenant }),
              },
            ]}
            empty={{ title: 'No AI calls in this time' }}
          />
        </Section>
        <Section
          title={`AI call timeline ${window}${ofTenant}`}
          note={`Click any ${unit} to see the individual calls. Times are UTC.`}
        >
          {buckets.length === 0 && (
            <p className="text-muted-foreground">No AI activity matches the current filter.</p>
          )}
          <ul className="max-h-72 overflow-y-auto overscroll-contain">
            {buckets.map(({ id, calls, units }) => (
              <li key={id}>
                <button
                  type="button"
                  className="focus-ring flex min-h-7 w-full items-center gap-3 rounded-sm text-left tabular-nums hover:bg-muted max-sm:min-h-10"
                  onClick={() =>
                    setDrill({
                      ...narrowed,
                      bucket: id,
                      since,
                      calls,
                      units,
                      title: bucketKey(id, hours) + ofTenant,
                    })
                  }
                >
                  <span className={isHourly(hours) ? 'w-34' : 'w-22'}>{bucketKey(id, hours)}</span>
                  <span className="grow">
                    <span
                      className={cn(
                        'block h-3 rounded-sm',
                        isHigh(units, hours) ? 'bg-destructive' : 'bg-drawn',
                      )}
                      style={{ width: `${most > 0 ? Math.max(2, Math.round((units / most) * 100)) : 0}%` }}
                    />
                  </span>
                  <span className="w-16 text-right">{count(units)}</span>
                </button>
              </li>
            ))}
          </ul>
        </Section>
      </div>
      {drill && <AiCallsDialog drill={drill} hours={hours} onClose={() => setDrill(null)} />}
    </>
  )
}

/** Something of its own to press in a row that does something else. */
const InCell = ({ onClick, ...props }: ComponentProps<'button'> & { onClick: () => void }) => (
  <button
    type="button"
    className="focus-ring max-w-full truncate rounded-full text-left hover:underline"
    onClick={(event) => {
      event.stopPropagation()
      onClick()
    }}
    {...props}
  />
)

const calls = ({ calls }: { calls: number }) => count(calls)
const units = ({ units }: { units: number }) => count(units)
