import { CreditCard } from 'lucide-react'
import { runsCompany } from '@/frame/permissions/rightsWatch'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'my-subscription',
  title: 'My Subscription',
  icon: CreditCard,
  portals: ['customer'],
  words: 'plan invoice pay licence',
  serves: ({ rights, tenantId = '' }) => runsCompany(rights, tenantId),
  load: () => import('./MySubscriptionPage'),
})
