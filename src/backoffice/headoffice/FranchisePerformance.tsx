import { Banknote, Receipt, ShoppingBasket, Store } from 'lucide-react'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useTabLink } from '@/frame/navigation/useNavigation'
import { count, day, money } from '@/shared/officeText'
import type { TradingDate } from '@/shared/tradingDay'
import { Select } from '@/ui/fields/Select'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { Freshness, RefreshButton } from '../frame/Freshness'
import { TakingsChart } from '../frame/TakingsChart'
import { averageOf, type CompanySales, eachDay, sumOf } from './companySales'
import { OrderTypeMix } from './OrderTypeMix'
import { StoreLeague } from './StoreLeague'
import { useCompanySales } from './useCompanySales'

const PERIODS = [
  { value: '1', label: 'Today' },
  { value: '7', label: '7 Days' },
  { value: '30', label: '30 Days' },
  { value: '90', label: '90 Days' },
]

/** What all shops of the company where the user works have sold, together and one by one. */
export function FranchisePerformance() {
  const { tenantId } = usePortalContext().context
  const [period, setPeriod] = useState('7')
  const { sales, error, today, updatedAt, isFetching, refresh } = useCompanySales(tenantId, Number(period))
  return (
    <>
      <section className="flex min-w-0 flex-col gap-4">
        <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
          <h2 className="mr-auto font-semibold max-sm:w-full">Franchise Performance</h2>
          <Select
            aria-label="Period"
            options={PERIODS}
            value={period}
            onValueChange={setPeriod}
            className="h-control-sm w-32 max-sm:mr-auto"
          />
          <Freshness updatedAt={updatedAt} failed={error !== null} />
          <RefreshButton isFetching={isFetching} onRefresh={refresh} />
        </div>
        {error && !sales ? (
          <LoadError what="The sales" error={error} onRetry={refresh} />
        ) : (
          <>
            <Totals sales={sales} />
            <Charts sales={sales} until={today} periodDays={Number(period)} />
          </>
        )}
      </section>
      {(sales || !error) && <StoreLeague stores={sales?.branches} />}
    </>
  )
}

const against = (now: number, before: number) => ({
  trend: before > 0 ? { value: (now / before - 1) * 100, label: 'vs prev period' } : undefined,
  sub: 'Nothing in the prev period',
})

function Totals({ sales }: { sales: CompanySales | undefined }) {
  const linkTo = useTabLink()
  const reports = linkTo('reports')
  if (!sales) {
    const value = <Skeleton className="my-1 h-6 w-24 sm:h-8" />
    return (
      <StatRow>
        {['Revenue', 'Orders', 'Avg Ticket', 'Active Stores'].map((label) => (
          <StatCard key={label} label={label} value={value} sub="Loading…" />
        ))}
      </StatRow>
    )
  }
  const sold = sumOf(sales.branches)
  return (
    <StatRow>
      <StatCard
        label="Revenue"
        icon={Banknote}
        color="success"
        value={money(sold.total)}
        {...against(sold.total, sales.before.total)}
        to={reports}
      />
      <StatCard
        label="Orders"
        icon={Receipt}
        value={count(sold.count)}
        {...against(sold.count, sales.before.count)}
        to={reports}
      />
      <StatCard
        label="Avg Ticket"
        icon={ShoppingBasket}
        color="info"
        value={money(averageOf(sold))}
        sub="Per transaction"
        to={reports}
      />
      <StatCard
        label="Active Stores"
        icon={Store}
        color="warning"
        value={count(sales.branches.length)}
        sub="Locations trading"
        to={linkTo('branches')}
      />
    </StatRow>
  )
}

const trendOf = (sales: CompanySales, until: TradingDate, periodDays: number) =>
  eachDay(sales.days, until, periodDays).map(({ date, total }) => ({
    label: day(date).replace(/ \d+$/, ''),
    now: total,
  }))

interface ChartsProps {
  sales: CompanySales | undefined
  until: TradingDate
  periodDays: number
}

function Charts({ sales, until, periodDays }: ChartsProps) {
  const waiting = <Skeleton className="h-48 sm:h-56" />
  return (
    <div className="grid grid-cols-1 gap-4 lg:grid-cols-[minmax(0,1fr)_20rem]">
      <Section title="Revenue Trend">
        {sales ? <TakingsChart takings={trendOf(sales, until, periodDays)} /> : waiting}
      </Section>
      <Section title="Order Type Mix">{sales ? <OrderTypeMix types={sales.order_types} /> : waiting}</Section>
    </div>
  )
}
