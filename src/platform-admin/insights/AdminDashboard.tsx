import { useQuery } from '@tanstack/react-query'
import {
  Banknote,
  Building2,
  CircleAlert,
  ClipboardCheck,
  Mail,
  Monitor,
  UserPlus,
  Users,
} from 'lucide-react'
import { Link } from 'react-router'
import { Freshness, RefreshButton } from '@/backoffice/frame/Freshness'
import { Overview } from '@/backoffice/frame/Overview'
import { useTabLink } from '@/frame/navigation/useNavigation'
import { ReportChart } from '@/frame/output/ReportChart'
import { titled } from '@/shared/capitals'
import { counted } from '@/shared/counted'
import { count, money } from '@/shared/officeText'
import { CountCard } from '@/ui/figures/CountCard'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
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
      <StatRow>
        <CountCard
          label="Tenants"
          icon={Building2}
          count={size.clients}
          sub={`${count(size.stores)} ${size.stores === 1 ? 'branch' : 'branches'}`}
          to={linkTo('customers')}
        />
        <CountCard
          label="Users"
          icon={Users}
          color="info"
          count={size.people}
          sub={`+${count(sums.signups)} in 30d`}
          to={linkTo('users')}
        />
        <StatCard
          label="Active Terminals"
          icon={Monitor}
          color="success"
          value={`${count(size.terminals_in_service)}/${count(size.terminals)}`}
          sub="In service"
          to={linkTo('terminals')}
        />
        <StatCard
          label="Subscription Revenue (30d)"
          icon={Banknote}
          color="success"
          value={money(sums.revenue)}
          sub={counted(sums.invoices, 'paid invoice')}
          to={linkTo('billing')}
        />
        <CountCard
          label="Pending Approvals"
          icon={ClipboardCheck}
          color="warning"
          count={sums.approvals}
          sub="Awaiting review"
          to={linkTo('approvals')}
        />
        <CountCard
          label="Open Errors"
          icon={CircleAlert}
          color="destructive"
          count={sums.errors_open}
          sub={`${count(sums.errors_critical)} critical`}
          to={linkTo('errors')}
        />
        <CountCard
          label="Emails (30d)"
          icon={Mail}
          color="info"
          count={sums.emails}
          sub="Outreach + system"
          to={linkTo('email-audit-gaps')}
        />
        <CountCard label="Signups (30d)" icon={UserPlus} count={sums.signups} sub="New profiles" />
      </StatRow>
      <div className="grid gap-4 lg:grid-cols-2">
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
      <div className="grid gap-4 lg:grid-cols-3">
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
      <div className="grid gap-4 lg:grid-cols-2">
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
