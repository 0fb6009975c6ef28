import { PageHeader } from '@/ui/PageHeader'
import { TabbedSections } from '@/ui/TabbedSections'
import DemoRuns from '../audits/DemoRuns'

export default function DemoHub() {
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader title="Demo & Testing" subtitle="How the making of demos went" />
      <TabbedSections tabs={[{ value: 'seed-audit', label: 'Seed Audit', content: <DemoRuns embedded /> }]} />
    </div>
  )
}
