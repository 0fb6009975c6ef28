import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { count } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Progress } from '@/ui/figures/Progress'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { HEALTH_SCORE_COMPONENTS, issuesOf, readStoreHealth, type ScoredStore } from './healthScores'

const NEEDS: Record<string, 'soon' | 'now' | undefined> = { amber: 'soon', red: 'now' }

const COLUMNS: DataColumn<ScoredStore>[] = [
  { key: 'name', header: 'Store', searchable: true },
  { key: 'code', header: 'Code', searchable: true, hideOnPhone: true, width: 140 },
  {
    key: 'score',
    header: 'Score',
    numeric: true,
    width: 120,
    value: ({ score }) => score?.overall_score ?? null,
    cell: ({ score }) => (score ? Math.round(score.overall_score ?? 0) : 'No data'),
  },
  {
    key: 'band',
    header: 'Risk',
    width: 110,
    value: ({ score }) => score?.risk_band ?? '',
    cell: ({ score }) => score && <State needs={NEEDS[score.risk_band ?? '']}>{score.risk_band}</State>,
  },
]

/** How well each store keeps to head office's rules. Only reads: the scores are worked out elsewhere. */
export default function ComplianceHealthPage() {
  const { tenantId } = usePortalContext().context
  const { data, error, refetch } = useQuery({
    queryKey: ['health_scores', tenantId],
    queryFn: () => readStoreHealth(tenantId!),
    enabled: Boolean(tenantId),
  })
  const [openId, open] = useState<string | null>(null)
  const scored = data?.flatMap(({ score }) => (score ? [score] : [])) ?? []
  const average = scored.length
    ? Math.round(scored.reduce((sum, { overall_score }) => sum + (overall_score ?? 0), 0) / scored.length)
    : 0
  const chosen = data?.find(({ id }) => id === openId)
  return (
    <>
      <PageHeader title="Store Health Scores" />
      {data && (
        <StatRow>
          <StatCard
            label="Average Health Score"
            value={
              <>
                {scored.length ? `${average}/100` : '—'}
                <Progress
                  label="Average health"
                  value={scored.length ? average : 0}
                  className="mb-1 h-1 max-w-40"
                />
              </>
            }
            sub="Of the stores with a score"
          />
          <StatCard
            label="Stores at Risk"
            value={count(scored.filter(({ risk_band }) => risk_band === 'red').length)}
            sub="Red band stores needing attention"
          />
          <StatCard
            label="Stores Monitored"
            value={count(data.length)}
            sub={`${count(scored.length)} with health data`}
          />
        </StatRow>
      )}
      <DataTable
        label="Store Health Scores"
        columns={COLUMNS}
        rows={data}
        error={error}
        onRetry={refetch}
        onRowClick={({ id }) => open(id === openId ? null : id)}
        empty={{ title: 'No stores found' }}
      />
      {chosen?.score && (
        <Section title={`${chosen.name} — Score Breakdown`} className="max-w-3xl">
          <dl className="grid gap-3">
            {HEALTH_SCORE_COMPONENTS.map(({ key, label, weight }) => {
              const value = Math.round(chosen.score?.[key] ?? 0)
              return (
                <div key={key} className="grid grid-cols-[minmax(0,14rem)_1fr_2.5rem] items-center gap-4">
                  <dt>
                    {label} <span className="text-muted-foreground">({weight})</span>
                  </dt>
                  <Progress label={label} value={value} />
                  <dd className="text-right tabular-nums">{value}</dd>
                </div>
              )
            })}
          </dl>
          {issuesOf(chosen.score).length > 0 && (
            <>
              <h3 className="mt-5 font-semibold">Top Issues</h3>
              <ul className="list-disc pl-5">
                {issuesOf(chosen.score).map((issue) => (
                  <li key={issue}>{issue}</li>
                ))}
              </ul>
            </>
          )}
        </Section>
      )}
    </>
  )
}
