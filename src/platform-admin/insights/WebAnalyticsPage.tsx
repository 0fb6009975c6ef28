import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { dateTime } from '@/shared/officeText'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { useAddress } from '@/ui/useAddress'
import { TrackingSettingsForm } from './TrackingSettingsForm'
import { VISIT_PARTS, type VisitPart } from './visitParts'
import { ANALYTICS_DAY_RANGES, visitsQuery } from './visits'

const PART = 'part'
const USUAL_DAYS = 7

/** Who visits the application's pages outside the tills, and from where. */
export default function WebAnalyticsPage() {
  const [params, change] = useAddress()
  const [days, setDays] = useState(USUAL_DAYS)
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader
        title="Website Analytics"
        subtitle="Self-hosted visitor stats + Meta/Google integration. Tracker is async — does not slow your site."
        actions={<SegmentedToggle options={ANALYTICS_DAY_RANGES} value={days} onChange={setDays} />}
      />
      <TabbedSections
        value={params.get(PART) ?? 'overview'}
        onValueChange={(part) => change((now) => now.set(PART, part))}
        tabs={[
          ...VISIT_PARTS.map(({ value, label, Part }) => ({
            value,
            label,
            content: <Visits days={days} Part={Part} />,
          })),
          { value: 'settings', label: 'Settings', content: <TrackingSettingsForm /> },
        ]}
      />
    </div>
  )
}

function Visits({ days, Part }: { days: number; Part: VisitPart }) {
  const { data, error, refetch } = useQuery(visitsQuery(days))
  if (data) {
    return (
      <div className="flex flex-col gap-4">
        <Part figures={data} />
        <p className="text-muted-foreground text-xs">
          {days} {days === 1 ? 'day' : 'days'} up to {dateTime(data.counted_at)}
          {data.nightly && ', counted once a night'}. Days begin at midnight UTC.
        </p>
      </div>
    )
  }
  if (error) return <LoadError what="The visits" error={error} onRetry={refetch} />
  if (data === null) {
    return (
      <EmptyState
        title="Not counted yet"
        description="So many visits are counted once a night. Choose a shorter time to see the visits until now."
      />
    )
  }
  return <Skeleton className="h-96" />
}
