import { PageHeader } from '@/ui/page/PageHeader'
import { PerformanceMonitor } from './PerformanceMonitor'

export default function PerformancePage() {
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader
        title="Performance Monitoring"
        subtitle="API latency, database query time and error rates across the platform"
      />
      <PerformanceMonitor />
    </div>
  )
}
