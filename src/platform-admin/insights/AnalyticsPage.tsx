import { Overview } from '@/backoffice/frame/Overview'
import { PageHeader } from '@/ui/page/PageHeader'
import { GlobalAnalytics } from './GlobalAnalytics'

export default function AnalyticsPage() {
  return (
    <Overview>
      <PageHeader title="Analytics" />
      <GlobalAnalytics />
    </Overview>
  )
}
