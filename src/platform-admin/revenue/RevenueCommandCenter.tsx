import { ReportActions } from '@/frame/output/ReportActions'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { RevenueOverview } from './RevenueOverview'
import { SubscriptionHealth } from './SubscriptionHealth'
import { TopUpsellOpportunities } from './TopUpsellOpportunities'

const CONTAINER = 'report-revenue'
const TITLE = 'Revenue Command Center'

export function RevenueCommandCenter() {
  return (
    <div id={CONTAINER} className="grid grid-cols-1 gap-3">
      <PageHeader
        embedded
        accent="none"
        title={TITLE}
        subtitle="MRR, subscription health, upsell intelligence & billing overview"
        actions={<ReportActions compact printContainerId={CONTAINER} reportTitle={TITLE} />}
      />
      <TabbedSections
        tabs={[
          { value: 'overview', label: 'Revenue', content: <RevenueOverview /> },
          { value: 'health', label: 'Subscription Health', content: <SubscriptionHealth /> },
          { value: 'upsell', label: 'Upsell Opportunities', content: <TopUpsellOpportunities /> },
        ]}
      />
    </div>
  )
}
