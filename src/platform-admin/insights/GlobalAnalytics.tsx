import { useQuery } from '@tanstack/react-query'
import { Freshness, RefreshButton } from '@/backoffice/frame/Freshness'
import { ReportChart } from '@/frame/output/ReportChart'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { monthLabel, ownerSlice, platformGrowth } from './platformGrowth'

const MINUTE_MS = 60_000
const HEIGHT = 300
/** Eleven names take four lines below the pie. */
const WITH_LEGEND = 400

/** How the platform has grown, and how its stores are spread. */
export function GlobalAnalytics() {
  const { data, error, refetch, dataUpdatedAt, isFetching } = useQuery({
    ...platformGrowth,
    refetchInterval: MINUTE_MS,
  })
  if (!data && error) return <LoadError what="The analytics" error={error} onRetry={refetch} />
  if (!data) return <Skeleton className="h-96" />
  const months = (points: typeof data.clients) =>
    points.map(({ month, total }) => ({ month: monthLabel(month), total }))
  return (
    <div className="flex flex-col gap-4">
      <Section
        title="Customer Growth Over Time"
        note="All who ever joined, demos apart"
        action={
          <div className="flex items-center gap-3">
            <Freshness updatedAt={dataUpdatedAt} failed={error !== null} />
            <RefreshButton isFetching={isFetching} onRefresh={refetch} />
          </div>
        }
      >
        <ReportChart
          type="line"
          data={months(data.clients)}
          xKey="month"
          series={[{ key: 'total', label: 'Total Customers' }]}
          height={HEIGHT}
        />
      </Section>
      <div className="grid gap-4 lg:grid-cols-2">
        <Section title="Branch Distribution by Customer" note="The ten with the most stores, and all others">
          <ReportChart
            type="pie"
            data={data.stores.map(ownerSlice)}
            nameKey="name"
            valueKey="stores"
            height={WITH_LEGEND}
          />
        </Section>
        <Section title="User Growth Over Time" note="All who ever worked with Tillora, demos apart">
          <ReportChart
            type="bar"
            data={months(data.people)}
            xKey="month"
            series={[{ key: 'total', label: 'Total Users' }]}
            height={WITH_LEGEND}
          />
        </Section>
      </div>
    </div>
  )
}
