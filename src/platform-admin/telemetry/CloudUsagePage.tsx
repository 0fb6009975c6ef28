import { PageHeader } from '@/ui/PageHeader'
import { TabbedSections } from '@/ui/TabbedSections'
import { useAddress } from '@/ui/useAddress'
import { AiBillingItemizedPanel } from './AiBillingItemizedPanel'
import { AiUsageDetailPanel } from './AiUsageDetailPanel'

const PART = 'part'

export default function CloudUsagePage() {
  const [params, change] = useAddress()
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader title="Cloud Usage" />
      <TabbedSections
        value={params.get(PART) ?? 'ai-usage'}
        onValueChange={(part) => change((now) => now.set(PART, part))}
        tabs={[
          { value: 'ai-usage', label: 'AI Usage', content: <AiUsageDetailPanel /> },
          { value: 'ai-billing', label: 'AI Billing', content: <AiBillingItemizedPanel /> },
        ]}
      />
    </div>
  )
}
