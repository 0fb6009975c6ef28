import { ClipboardCheck } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'onboarding-audit',
  title: 'Onboarding Audit',
  icon: ClipboardCheck,
  portals: ['admin'],
  words: 'setup',
  load: () => import('./OnboardingAudit'),
})
