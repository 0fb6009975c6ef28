import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { Building2, FlaskConical, Store, Ticket, TrendingDown, Wallet } from 'lucide-react'
import { useState } from 'react'
import { Freshness } from '@/backoffice/frame/Freshness'
import { ReportActions } from '@/frame/output/ReportActions'
import { ReportChart } from '@/frame/output/ReportChart'
import { usePaperFigures } from '@/frame/output/usePaperFigures'
import { count, money, percent } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { SubscriptionState } from '../billing/companies/SubscriptionState'
import { HIGH_CHURN, type Portfolio, type PortfolioClient, portfolioOf, shareOf } from './portfolio'

const CONTAINER = 'report-platform-bi'
const FIGURES = 'platform-bi-figures'
const MINUTE_MS = 60_000

const WINDOWS = [
  { label: '30 days', value: 30 },
  { label: '90 days', value: 90 },
  { label: '12 months', value: 365 },
]

const COLUMNS: DataColumn<PortfolioClient>[] = [
  { key: 'name', header: 'Company' },
  { key: 'plan', header: 'Plan', width: 130, hideOnPhone: true, cell: ({ plan }) => plan ?? '—' },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    hideOnPhone: true,
    cell: ({ status }) => <SubscriptionState status={status} />,
  },
  { key: 'monthly', header: 'MRR', numeric: true, width: 100, cell: ({ monthly }) => money(monthly) },
]

/** What all clients pay, who comes and who leaves. */
export default function PlatformBiDashboard() {
  const [days, setDays] = useState(30)
  const { data, error, refetch, dataUpdatedAt } = useQuery({
    ...portfolioOf(days),
    refetchInterval: MINUTE_MS,
    placeholderData: keepPreviousData,
  })
  return (
    <div id={CONTAINER} className="grid grid-cols-1 gap-4">
      <PageHeader
        title="Platform BI Dashboard"
        subtitle="Portfolio revenue • Tenants • Trials • Churn • Support"
        state={<Freshness updatedAt={dataUpdatedAt} failed={error !== null} />}
        actions={<ReportActions compact printContainerId={CONTAINER} reportTitle="Platform BI" />}
      />
      {data ? (
        <Figures portfolio={data} days={days} onDays={setDays} />
      ) : error ? (
        <LoadError what="The portfolio" error={error} onRetry={refetch} />
      ) : (
        <Skeleton className="h-96" />
      )}
    </div>
  )
}

interface FiguresProps {
  portfolio: Portfolio
  days: number
  onDays: (days: number) => void
}

function Figures({ portfolio, days, onDays }: FiguresProps) {
  const { total, active, paid, trial, churned, monthly, stores, tickets, plans, newest } = portfolio
  const churn = shareOf(churned, total)
  const conversion = Math.round(shareOf(paid, trial + paid))
  const figures = [
    ['MRR', money(monthly), `ARR: ${money(monthly * 12)}, without VAT`, Wallet],
    ['Active Tenants', count(active), `${count(paid)} paid`, Building2],
    ['Trials', count(trial), `Conv: ${conversion}%`, FlaskConical],
    ['Churn', percent(churn), `${count(churned)} churned`, TrendingDown],
    ['Total Branches', count(stores), 'Of active tenants', Store],
    [
      'Support Tickets',
      count(tickets.total),
      `${count(tickets.open)} open • ${count(tickets.critical)} critical`,
      Ticket,
    ],
  ] as const
  usePaperFigures(
    FIGURES,
    figures.map(([label, value, note]) => ({ label, value, note })),
  )
  return (
    <>
      <div data-report-table-id={FIGURES}>
        <StatRow>
          {figures.map(([label, value, note, icon]) => (
            <StatCard
              key={label}
              label={label}
              icon={icon}
              value={label === 'Churn' && churn > HIGH_CHURN ? <State needs="now">{value}</State> : value}
              sub={note}
            />
          ))}
        </StatRow>
      </div>
      <div className="print:hidden" data-printed={`Support tickets of ${days} days`}>
        <SegmentedToggle
          className="flex-wrap"
          label="Support tickets of"
          options={WINDOWS}
          value={days}
          onChange={onDays}
        />
      </div>
      <div className="grid gap-4 lg:grid-cols-2">
        <Section title="Plan Mix">
          <ReportChart
            type="pie"
            data={plans.map(({ name, clients }) => ({ name: `${name}: ${count(clients)}`, clients }))}
            nameKey="name"
            valueKey="clients"
            height={280}
            empty="No plan data"
          />
        </Section>
        <Section title="Recent Tenants">
          <DataTable bare inAddress={false} label="Recent Tenants" rows={newest} columns={COLUMNS} />
        </Section>
      </div>
    </>
  )
}
