import type { ComponentType } from 'react'
import { ReportChart } from '@/frame/output/ReportChart'
import { count, day } from '@/shared/officeText'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { Section } from '@/ui/page/Section'
import { isUntold, type TopRow, type VisitFigures } from './visits'

export type VisitPart = ComponentType<{ figures: VisitFigures }>

const CHART_HEIGHT = 300
const PIE_HEIGHT = 260

const SIDE_BY_SIDE = 'grid gap-4 xl:grid-cols-2'

interface TopListProps {
  title: string
  rows?: TopRow[]
  empty?: string
}

/** A chart's axis would cut the paths, which differ at their ends and make sense from their beginnings. */
function TopList({ title, rows = [], empty = 'No data' }: TopListProps) {
  const most = rows[0]?.value ?? 0
  return (
    <Section title={title}>
      {rows.length === 0 && <p className="text-muted-foreground">{empty}</p>}
      <ol className="grid gap-3">
        {rows.map(({ name, value }) => (
          <li key={name} className="grid gap-1">
            <div className="flex items-end justify-between gap-4">
              <span className="wrap-anywhere min-w-0">{name}</span>
              <span className="tabular-nums">{count(value)}</span>
            </div>
            <span
              className="block h-2 min-w-0.5 rounded-sm bg-drawn"
              style={{ width: `${(value / most) * 100}%` }}
            />
          </li>
        ))}
      </ol>
    </Section>
  )
}

const Overview: VisitPart = ({ figures }) => (
  <>
    <StatRow>
      <StatCard label="Visitors" value={count(figures.visitors)} sub="Different browsers" />
      <StatCard label="Sessions" value={count(figures.sessions)} sub="Ended by half an hour of silence" />
      <StatCard label="Pageviews" value={count(figures.pageviews)} sub="Without those of tills" />
      <StatCard label="From FB Ads" value={count(figures.facebook_ads)} sub="Events after a click on an ad" />
      <StatCard label="Conversions" value={count(figures.conversions)} sub="Leads, sign-ups, purchases" />
    </StatRow>
    <Section title="Traffic over time">
      <ReportChart
        type="line"
        data={figures.days.map((row) => ({ ...row, day: day(row.day) }))}
        xKey="day"
        series={[
          { key: 'views', label: 'Pageviews' },
          { key: 'visitors', label: 'Visitors' },
        ]}
        height={CHART_HEIGHT}
        empty="No data"
      />
    </Section>
  </>
)

const Sources: VisitPart = ({ figures: { lists } }) => (
  <div className={SIDE_BY_SIDE}>
    <TopList title="Top traffic sources" rows={lists.sources} />
    <TopList title="Top campaigns (utm_campaign)" rows={lists.campaigns} />
  </div>
)

const Pages: VisitPart = ({ figures: { lists } }) => <TopList title="Top pages" rows={lists.pages} />

function Places({ title, rows }: TopListProps) {
  return (
    <TopList
      title={title}
      rows={isUntold(rows) ? [] : rows}
      empty={rows ? '— Nothing has told where these visits come from.' : undefined}
    />
  )
}

const Geography: VisitPart = ({ figures: { lists } }) => (
  <>
    <div className={SIDE_BY_SIDE}>
      <Places title="Top countries" rows={lists.countries} />
      <Places title="Top cities" rows={lists.cities} />
    </div>
    <p className="text-muted-foreground">
      Country and city are filled in by Cloudflare in front of the public site. Until its DNS is fully
      proxied, the country may show as “(none)”.
    </p>
  </>
)

const Devices: VisitPart = ({ figures: { lists } }) => (
  <div className={SIDE_BY_SIDE}>
    <Section title="Devices">
      <ReportChart
        type="pie"
        data={lists.devices ?? []}
        valueKey="value"
        nameKey="name"
        height={PIE_HEIGHT}
        empty="No data"
      />
    </Section>
    <TopList title="Browsers" rows={lists.browsers} />
  </div>
)

export const VISIT_PARTS: readonly { value: string; label: string; Part: VisitPart }[] = [
  { value: 'overview', label: 'Overview', Part: Overview },
  { value: 'sources', label: 'Sources & Ads', Part: Sources },
  { value: 'pages', label: 'Pages', Part: Pages },
  { value: 'geography', label: 'Geography', Part: Geography },
  { value: 'devices', label: 'Devices', Part: Devices },
]
