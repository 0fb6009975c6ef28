import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { count, figure, money } from '@/shared/officeText'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { Select } from '@/ui/fields/Select'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { Alert } from '@/ui/page/Alert'
import { Facts } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { type CentreReply, centreKey, invokeAppOperations } from '../app/appOperations'
import type { CentreProps } from '../app/centreSections'
import { MemberExport } from './MemberExport'

const PERIODS = [
  { days: 30, value: '30', label: 'Last 30 days' },
  { days: 90, value: '90', label: 'Last 90 days' },
  { days: 180, value: '180', label: 'Last 180 days' },
  { days: 365, value: '365', label: 'Last 12 months' },
] as const
type Period = (typeof PERIODS)[number]['value']

export default function ReportsSection({ customerId, overview }: CentreProps) {
  const [period, setPeriod] = useState<Period>('90')
  const { days } = PERIODS.find(({ value }) => value === period)!
  const { data, error, refetch } = useQuery({
    queryKey: centreKey('reports', customerId, days),
    queryFn: () => invokeAppOperations('reports', customerId, { days }),
    placeholderData: keepPreviousData,
  })
  return (
    <div className="space-y-4">
      <Select
        aria-label="Period"
        className="w-48"
        options={PERIODS}
        value={period}
        onValueChange={setPeriod}
      />
      {error && <LoadError what="The reports" error={error} onRetry={refetch} />}
      {!error && !data && <PageSkeleton />}
      {!error && data && <Report report={data} />}
      {!error && data && overview.mayAsk.includes('patron_export') && (
        <MemberExport customerId={customerId} />
      )}
    </div>
  )
}

const cents = (amount: number) => money(amount / 100)

function Report({ report }: { report: CentreReply<'reports'> }) {
  const { summary, dataQuality, branches } = report
  const figures = [
    ['Members', count(summary.patrons), `${count(summary.newRegistrations)} new in period`],
    ['Active (60d)', count(summary.activePatrons), `${count(summary.inactivePatrons)} inactive`],
    ['App profiles', count(summary.appProfiles), `${count(summary.newAppProfiles)} new in period`],
    ['Marketing consented', count(summary.marketingConsented), 'Current positive consent'],
    ['App orders', count(summary.orders), `${figure(summary.orderFrequency)} per ordering member`],
    ['Revenue', cents(summary.revenueCents), 'Excludes cancelled orders'],
    ['Average basket', cents(summary.averageBasketCents), 'Per app order'],
    [
      'Wallet adoption',
      count(summary.walletsOpened),
      `${count(summary.topupsVerified)} verified top-ups · ${cents(summary.topupValueCents)}`,
    ],
  ] as const
  return (
    <>
      {!dataQuality.reliable && (
        <Alert variant="warning" title="Data linkage notice">
          {dataQuality.notes.join(' ')} Orders linked to a member: {dataQuality.ordersLinkedPct}% · members
          with an app profile: {dataQuality.appLinkedPct}%.
        </Alert>
      )}
      <StatRow>
        {figures.map(([label, value, note]) => (
          <StatCard key={label} label={label} value={value} sub={note} />
        ))}
      </StatRow>
      <div className="grid gap-4 lg:grid-cols-2">
        <Section title="Loyalty tiers">
          <Counts counted={report.tiers} />
        </Section>
        <Section title="RFM cohorts" note="Derived from linked app orders only.">
          <Counts counted={report.cohorts} />
        </Section>
      </div>
      <Section title="Store comparison">
        {branches.length === 0 ? (
          <p className="text-muted-foreground">No orders in this period.</p>
        ) : (
          <Table>
            <TableHeader>
              <TableRow>
                <TableHead>Branch</TableHead>
                <TableHead numeric>Orders</TableHead>
                <TableHead numeric>Revenue</TableHead>
              </TableRow>
            </TableHeader>
            <TableBody>
              {branches.map(({ id, name, orders, revenueCents }) => (
                <TableRow key={id}>
                  <TableCell>{name}</TableCell>
                  <TableCell numeric>{count(orders)}</TableCell>
                  <TableCell numeric>{cents(revenueCents)}</TableCell>
                </TableRow>
              ))}
            </TableBody>
          </Table>
        )}
      </Section>
    </>
  )
}

const Counts = ({ counted }: { counted: CentreReply<'reports'>['tiers'] }) => (
  <Facts
    facts={counted.map((each) => ({ label: each.name.replaceAll('_', ' '), value: count(each.count) }))}
  />
)
