import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { Freshness, RefreshButton } from '@/backoffice/frame/Freshness'
import { Overview } from '@/backoffice/frame/Overview'
import { useTabLink } from '@/backoffice/navigation/useNavigation'
import { ReportChart } from '@/reports/output/ReportChart'
import { titled } from '@/shared/capitals'
import { counted } from '@/shared/counted'
import { count, money } from '@/shared/officeText'
import { CountFigure } from '@/ui/CountFigure'
import { Figure, FigureRow } from '@/ui/Figure'
import { LoadError } from '@/ui/LoadError'
import { PageHeader } from '@/ui/PageHeader'
import { Section } from '@/ui/Section'
import { Skeleton } from '@/ui/Skeleton'
import { AdminToolList } from './AdminToolList'
import { NewestErrors } from './NewestErrors'
import { type PlatformActivity, platformActivity } from './platformActivity'
import { SystemHealthSection } from './SystemHealthSection'

const MINUTE_MS = 60_000
const TALL = 240
const LOW = 200

/** The whole platform on one page: its size, 30 days of its life, and the tools of who runs it. */
export default function AdminDashboard() {
  const { data, error, refetch, dataUpdatedAt, isFetching } = useQuery({
    ...platformActivity,
    refetchInterval: MINUTE_MS,
  })
  return (
    <Overview>
      <PageHeader
        title="Admin Dashboard"
        subtitle="Platform-wide BI, telemetry, and admin tools"
        state={<Freshness updatedAt={dataUpdatedAt} failed={error !== null} />}
        actions={<RefreshButton isFetching={isFetching} onRefresh={refetch} />}
      />
      {data ? (
        <Activity {...data} />
      ) : error ? (
        <LoadError what="The platform's figures" error={error} onRetry={refetch} />
      ) : (
        <Skeleton className="h-96" />
      )}
      <SystemHealthSection />
      <AdminToolList />
    </Overview>
  )
}

function Activity({ size, days, severities, mails, largest, newest_errors, ...sums }: PlatformActivity) {
  const linkTo = useTabLink()
  const slices = (parts: typeof mails) =>
    parts.map(({ name, value }) => ({ name: `${titled(name)}: ${count(value)}`, value }))
  return (
    <>
      <FigureRow>
        <CountFigure
          label="Tenants"
          count={size.clients}
          note={`${count(size.stores)} ${size.stores === 1 ? 'branch' : 'branches'}`}
          to={linkTo('customers')}
        />
        <CountFigure
          label="Users"
          count={size.people}
          note={`+${count(sums.signups)} in 30d`}
          to={linkTo('users')}
        />
        <Figure
          label="Active Terminals"
          value={`${count(size.terminals_in_service)}/${count(size.terminals)}`}
          note="In service"
          to={linkTo('terminals')}
        />
        <Figure
          label="Subscription Revenue (30d)"
          value={money(sums.revenue)}
          note={counted(sums.invoices, 'paid invoice')}
          to={linkTo('billing')}
        />
        <CountFigure
          label="Pending Approvals"
          count={sums.approvals}
          note="Awaiting review"
          to={linkTo('approvals')}
        />
        <CountFigure
          label="Open Errors"
          count={sums.errors_open}
          note={`${count(sums.errors_critical)} critical`}
          to={linkTo('errors')}
        />
        <CountFigure
          label="Emails (30d)"
          count={sums.emails}
          note="Outreach + system"
          to={linkTo('email-audit-gaps')}
        />
        <CountFigure label="Signups (30d)" count={sums.signups} note="New profiles" />
      </FigureRow>
      <div className="grid gap-x-12 gap-y-6 lg:grid-cols-2">
        <Section
          title="Subscription Revenue — last 30 days"
          note="Daily paid subscription invoices (ZAR, incl. VAT)"
        >
          <ReportChart
            type="area"
            data={days}
            xKey="day"
            series={[{ key: 'revenue', label: 'Revenue', color: 'var(--success-base)' }]}
            currency
            height={TALL}
          />
        </Section>
        <Section
          title="Signups and paid invoices — last 30 days"
          note="New users and paid subscription invoices by day"
        >
          <ReportChart
            type="line"
            data={days}
            xKey="day"
            series={[
              { key: 'signups', label: 'Signups' },
              { key: 'invoices', label: 'Paid invoices' },
            ]}
            height={TALL}
          />
        </Section>
      </div>
      <div className="grid gap-x-12 gap-y-6 lg:grid-cols-3">
        <Section title="Errors — 30 days" note="Daily error volume">
          <ReportChart
            type="bar"
            data={days}
            xKey="day"
            series={[{ key: 'errors', label: 'Errors', color: 'var(--destructive-base)' }]}
            height={LOW}
          />
        </Section>
        <Section title="Error severity (7d)" note="Distribution by severity">
          <ReportChart
            type="pie"
            data={slices(severities)}
            nameKey="name"
            valueKey="value"
            height={LOW}
            empty="No errors in 7 days"
          />
        </Section>
        <Section title="Email status (7d)" note="Delivered vs failed">
          <ReportChart
            type="pie"
            data={slices(mails)}
            nameKey="name"
            valueKey="value"
            height={LOW}
            empty="No e-mails in 7 days"
          />
        </Section>
      </div>
      <div className="grid gap-x-12 gap-y-6 lg:grid-cols-2">
        <Section title="Top tenants by footprint" note="Branches + users per tenant">
          <ReportChart
            type="hbar"
            data={largest}
            xKey="name"
            series={[
              { key: 'stores', label: 'Branches' },
              { key: 'people', label: 'Users' },
            ]}
            stacked
            height={320}
          />
        </Section>
        <Section
          title="Recent errors"
          note="Latest 6 logged failures"
          action={
            <Link to={linkTo('errors') ?? ''} className="text-primary hover:underline">
              View all
            </Link>
          }
        >
          <NewestErrors errors={newest_errors} />
        </Section>
      </div>
    </>
  )
}
