import { CloudUsageMonitor } from './CloudUsageMonitor'

export default function CloudUsagePage() {
  return <CloudUsageMonitor />
}
