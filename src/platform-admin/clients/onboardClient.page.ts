/*
 * Registers the onboarding wizard as a tab of the admin portal.
 */
import { Building2 } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'onboard-client',
  title: 'Add Client',
  icon: Building2,
  portals: ['admin'],
  words: 'new company tenant',
  load: () => import('./ClientOnboardingWizard'),
  // Finishing leads to the customers tab, cancelling to analytics.
  props: ({ openTab }) => ({
    onComplete: () => openTab('customers'),
    onCancel: () => openTab('analytics'),
  }),
})
