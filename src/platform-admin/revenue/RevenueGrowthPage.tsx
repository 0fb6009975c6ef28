import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { LEADS_AWAY, useAddress } from '@/ui/useAddress'
import { RevenueCommandCenter } from './RevenueCommandCenter'
import { UpsellEngine } from './UpsellEngine'

/** What all clients bring, and who of them could do with a larger plan. */
export default function RevenueGrowthPage() {
  const [params, change] = useAddress()
  const isUpsell = [params.get('tab'), params.get('section')].includes('upsell')
  const go = (section: string) =>
    change((next) => {
      next.set('tab', 'revenue')
      if (section === 'upsell') next.set('section', section)
      else next.delete('section')
    }, LEADS_AWAY)
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader
        title="Revenue & Growth"
        subtitle={
          <span className="max-lg:hidden">MRR, ARR, churn and upsell opportunities across all clients</span>
        }
      />
      <TabbedSections
        value={isUpsell ? 'upsell' : 'revenue'}
        onValueChange={go}
        tabs={[
          { value: 'revenue', label: 'Revenue', content: <RevenueCommandCenter /> },
          { value: 'upsell', label: 'Upsell Engine', content: <UpsellEngine /> },
        ]}
      />
    </div>
  )
}
