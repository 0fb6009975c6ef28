import { lazy, Suspense } from 'react'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { UpgradeRecommendations } from './UpgradeRecommendations'
import { UsageSignals } from './UsageSignals'

const DemoInsightList = lazy(() => import('./DemoInsightList'))

export function UpsellEngine() {
  return (
    <TabbedSections
      tabs={[
        { value: 'recommendations', label: 'Recommendations', content: <UpgradeRecommendations /> },
        { value: 'signals', label: 'Usage Signals', content: <UsageSignals /> },
        {
          value: 'demos',
          label: 'Demo Insights',
          content: (
            <Suspense fallback={<p>Loading...</p>}>
              <DemoInsightList />
            </Suspense>
          ),
        },
      ]}
    />
  )
}
