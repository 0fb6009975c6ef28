import { Activity } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'waiter-performance',
  title: 'Waiter Performance',
  icon: Activity,
  about: 'Sales, tips, and fraud monitoring per waiter',
  portals: ['branch'],
  words: 'servers sales by waiter staff',
  load: () => import('./WaiterPerformancePage'),
})
