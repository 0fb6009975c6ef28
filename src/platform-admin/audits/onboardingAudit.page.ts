import { ClipboardCheck } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'onboarding-audit',
  title: 'Onboarding Audit',
  icon: ClipboardCheck,
  about:
    'Records every time a user finished or dismissed the onboarding widget — per user per client context.',
  portals: ['admin'],
  words: 'setup',
  load: () => import('./OnboardingAudit'),
})
