import { CreditCard } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'accounts',
  title: 'Patron Accounts',
  icon: CreditCard,
  about: 'Credit accounts for patrons — charge sales and manage payments',
  portals: ['customer'],
  words: 'customers house account credit tab',
  right: 'manage_customers',
  headOfficeOnly: true,
  load: () => import('./AccountsPage'),
})
