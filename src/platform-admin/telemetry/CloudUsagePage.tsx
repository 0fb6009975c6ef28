import { PageHeader } from '@/ui/PageHeader'
import { CloudUsageMonitor } from './CloudUsageMonitor'

export default function CloudUsagePage() {
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader title="Cloud Usage" />
      <CloudUsageMonitor />
    </div>
  )
}
