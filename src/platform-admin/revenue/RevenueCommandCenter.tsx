import { ReportActions } from '@/reports/output/ReportActions'
import { Section } from '@/ui/Section'
import { TabbedSections } from '@/ui/TabbedSections'
import { RevenueOverview } from './RevenueOverview'
import { SubscriptionHealth } from './SubscriptionHealth'
import { TopUpsellOpportunities } from './TopUpsellOpportunities'

const CONTAINER = 'report-revenue'
const TITLE = 'Revenue Command Center'

export function RevenueCommandCenter() {
  return (
    <div id={CONTAINER}>
      <Section
        title={TITLE}
        note="MRR, subscription health, upsell intelligence & billing overview"
        action={<ReportActions compact printContainerId={CONTAINER} reportTitle={TITLE} />}
      >
        <TabbedSections
          className="mt-4"
          tabs={[
            { value: 'overview', label: 'Revenue', content: <RevenueOverview /> },
            { value: 'health', label: 'Subscription Health', content: <SubscriptionHealth /> },
            { value: 'upsell', label: 'Upsell Opportunities', content: <TopUpsellOpportunities /> },
          ]}
        />
      </Section>
    </div>
  )
}
