import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import EmailGapMonitor from '../audits/EmailGapMonitor'
import OnboardingAudit from '../audits/OnboardingAudit'

export default function AuditsHub() {
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader
        eyebrow="Governance · Compliance"
        title="Audits"
        subtitle="Email gaps and onboarding completion"
      />
      <TabbedSections
        tabs={[
          { value: 'email-gaps', label: 'Email Gaps', content: <EmailGapMonitor embedded /> },
          { value: 'onboarding', label: 'Onboarding', content: <OnboardingAudit embedded /> },
        ]}
      />
    </div>
  )
}
