import { HeartPulse } from 'lucide-react'
import EventFeed from '@/backoffice/approvals/EventFeed'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { useAddress } from '@/ui/useAddress'
import { CloudUsageMonitor } from '../telemetry/CloudUsageMonitor'
import { ErrorLogConsole } from './ErrorLogConsole'
import { PerformanceMonitor } from './PerformanceMonitor'

export default function SystemHealthPage({ embedded = false }) {
  const [params, change] = useAddress()
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader
        embedded={embedded}
        icon={<HeartPulse />}
        eyebrow="Platform · Telemetry"
        title="System Health"
        subtitle="Performance, cloud usage, errors and events"
      />
      <TabbedSections
        value={params.get('view') ?? 'performance'}
        onValueChange={(view) => change((now) => now.set('view', view))}
        tabs={[
          { value: 'performance', label: 'Performance', content: <PerformanceMonitor /> },
          { value: 'cloud-usage', label: 'Cloud Usage', content: <CloudUsageMonitor embedded /> },
          { value: 'errors', label: 'Errors', content: <ErrorLogConsole /> },
          { value: 'events', label: 'Events', content: <EventFeed embedded /> },
        ]}
      />
    </div>
  )
}
