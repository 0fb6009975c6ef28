import { useQuery } from '@tanstack/react-query'
import { Building2, CalendarDays, CalendarRange, MailCheck, MailWarning } from 'lucide-react'
import { ReportChart } from '@/frame/output/ReportChart'
import { tabPath } from '@/frame/tabs/officePage'
import { count, dateTime } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { CountCard } from '@/ui/figures/CountCard'
import { StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { emailGaps, type GapGroup, riseSince } from './emailGaps'
import { RefreshButton } from './RefreshButton'

const CHART_HEIGHT = 220

/** Where the gaps are listed one by one. */
const LISTED = `${tabPath('errors')}&errors.q=REPORT_EMAIL_AUDIT_GAP`

const FIGURES: DataColumn<GapGroup>[] = [
  {
    key: 'week',
    header: '7d',
    numeric: true,
    width: 80,
    cell: ({ week }) => <State needs={week > 0 ? 'now' : undefined}>{count(week)}</State>,
  },
  {
    key: 'month',
    header: '30d',
    numeric: true,
    width: 80,
    hideOnPhone: 'entirely',
    cell: ({ month }) => count(month),
  },
  {
    key: 'latest',
    header: 'Last gap',
    width: 180,
    hideOnPhone: true,
    cell: ({ latest }) => dateTime(latest),
  },
]

const OF_COMPANIES: DataColumn<GapGroup>[] = [
  { key: 'name', header: 'Customer', searchable: true },
  ...FIGURES,
]

const OF_TILLS: DataColumn<GapGroup>[] = [
  { key: 'name', header: 'Terminal', searchable: true },
  {
    key: 'company',
    header: 'Customer',
    searchable: true,
    hideOnPhone: true,
    cell: ({ company }) => company ?? '—',
  },
  ...FIGURES,
]

/** Reports that a schedule calls sent and the log of mails doesn't know. Embedded, it stands on another page. */
export default function EmailGapMonitor({ embedded }: { embedded?: boolean }) {
  const { data: gaps, error, refetch } = useQuery(emailGaps)
  const figure = { failed: Boolean(error), to: LISTED }
  const refresh = <RefreshButton tables={emailGaps.queryKey} />
  const about =
    'Tracks scheduled report emails marked as sent with no matching email_audit_log entry — surfaced per customer and terminal.'
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader
        embedded={embedded}
        icon={<MailWarning />}
        title="Email Audit Gap Monitor"
        subtitle={about}
        actions={refresh}
      />
      {error && gaps && (
        <Alert variant="destructive" title="These figures may be old">
          {error.message}
        </Alert>
      )}
      {gaps && gaps.unchecked > 0 && (
        <Alert variant="warning" title="Not all mails have been looked up">
          Report runs that wait for it: {count(gaps.unchecked)}. What they lack is not counted yet.
        </Alert>
      )}
      <StatRow>
        <CountCard
          {...figure}
          label="Last 7 days"
          icon={CalendarDays}
          color="warning"
          count={gaps?.week}
          sub={gaps && <Rise percent={riseSince(gaps.week_before, gaps.week)} />}
        />
        <CountCard
          {...figure}
          label="Last 30 days"
          icon={CalendarRange}
          color="info"
          count={gaps?.month}
          sub="Total gap events"
        />
        <CountCard
          {...figure}
          label="Affected customers"
          icon={Building2}
          count={gaps?.companies.length}
          sub={gaps && `Terminals: ${count(gaps.tills.length)}`}
        />
      </StatRow>
      {error && !gaps && <LoadError what="The gaps" error={error} onRetry={refetch} />}
      {gaps && (
        <>
          <Section title="30-day trend">
            <ReportChart
              type="line"
              data={gaps.days.map(({ day, gaps }) => ({ day: day.slice(5), gaps }))}
              xKey="day"
              series={[{ key: 'gaps', label: 'Gaps' }]}
              height={CHART_HEIGHT}
            />
          </Section>
          <TabbedSections
            tabs={[
              {
                value: 'customers',
                label: 'By Customer',
                content: (
                  <GapTable
                    label="Email gaps by customer"
                    rows={gaps.companies}
                    columns={OF_COMPANIES}
                    empty="No audit gaps recorded in the last 30 days."
                  />
                ),
              },
              {
                value: 'terminals',
                label: 'By Terminal',
                content: (
                  <GapTable
                    label="Email gaps by terminal"
                    rows={gaps.tills}
                    columns={OF_TILLS}
                    empty="No terminal-scoped audit gaps recorded."
                  />
                ),
              },
            ]}
          />
        </>
      )}
    </div>
  )
}

const Rise = ({ percent }: { percent: number }) => (
  <State needs={percent > 0 ? 'now' : undefined}>
    {`${percent > 0 ? '+' : ''}${count(percent)}% vs previous 7d`}
  </State>
)

interface GapTableProps {
  label: string
  rows: GapGroup[]
  columns: DataColumn<GapGroup>[]
  empty: string
}

const GapTable = ({ empty, ...table }: GapTableProps) => (
  <DataTable {...table} inAddress={false} empty={{ icon: MailCheck, title: empty }} />
)
