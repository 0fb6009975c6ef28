import { PieChart } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'billing',
  title: 'Subscriptions',
  icon: PieChart,
  portals: ['admin'],
  words: 'invoices plans payments',
  load: () => import('./BillingPage'),
})
