import { CreditCard } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'my-subscription',
  title: 'My Subscription',
  icon: CreditCard,
  portals: ['customer'],
  words: 'plan invoice pay licence',
  load: () => import('./MySubscriptionPage'),
})
