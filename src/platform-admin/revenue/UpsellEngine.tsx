import { TabbedSections } from '@/ui/TabbedSections'
import { UpgradeRecommendations } from './UpgradeRecommendations'
import { UsageSignals } from './UsageSignals'

export function UpsellEngine() {
  return (
    <TabbedSections
      tabs={[
        { value: 'recommendations', label: 'Recommendations', content: <UpgradeRecommendations /> },
        { value: 'signals', label: 'Usage Signals', content: <UsageSignals /> },
      ]}
    />
  )
}
