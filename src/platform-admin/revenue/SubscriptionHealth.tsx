import { useQuery } from '@tanstack/react-query'
import { PaperFigures } from '@/frame/output/PaperFigures'
import { ReportChart } from '@/frame/output/ReportChart'
import { count } from '@/shared/officeText'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { STATES, subscriptionHealth } from './revenue'

const CHART = { type: 'pie', nameKey: 'name', valueKey: 'clients', height: 250 } as const

/** How many clients are in which state, and with which plan. */
export function SubscriptionHealth() {
  const { data, error, refetch } = useQuery(subscriptionHealth)
  const figures = STATES.map(({ value, label, note }) => ({ label, value: count(data?.[value]), note }))
  if (error && !data) return <LoadError what="The subscriptions" error={error} onRetry={refetch} />
  const states = STATES.map(({ value, label }) => ({ name: label, clients: data?.[value] ?? 0 }))
  return (
    <div className="grid grid-cols-1 gap-4">
      <PaperFigures id="subscription-health" figures={figures} />
      {data && (
        <div className="grid gap-4 lg:grid-cols-2">
          {[
            { title: 'By Status', slices: states.filter(({ clients }) => clients > 0) },
            { title: 'By Plan', slices: data.plans },
          ].map(({ title, slices }) => (
            <Section key={title} title={title}>
              <ReportChart
                {...CHART}
                data={slices.map(({ name, clients }) => ({ name: `${name}: ${count(clients)}`, clients }))}
                empty="No subscriptions yet"
              />
            </Section>
          ))}
        </div>
      )}
    </div>
  )
}
