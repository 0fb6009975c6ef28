import DemoSystemPanel from '@/backoffice/demo/DemoSystemPanel'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import DemoRunList from '../audits/DemoRunList'
import AiTester from '../tester/AiTester'

export default function DemoHub() {
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader title="Demo & Testing" subtitle="Demo data, seed audit and AI tester" />
      <TabbedSections
        tabs={[
          { value: 'demo-data', label: 'Demo Data', content: <DemoSystemPanel embedded /> },
          { value: 'seed-audit', label: 'Seed Audit', content: <DemoRunList embedded /> },
          { value: 'ai-tester', label: 'AI Tester', content: <AiTester embedded /> },
        ]}
      />
    </div>
  )
}
