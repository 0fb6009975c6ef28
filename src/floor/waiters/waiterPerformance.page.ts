import { Activity } from 'lucide-react'
import { managesAt } from '@/frame/permissions/managesAt'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'waiter-performance',
  title: 'Waiter Performance',
  icon: Activity,
  about: 'Sales, tips, and fraud monitoring per waiter',
  portals: ['branch'],
  words: 'servers sales by waiter staff',
  serves: ({ rights, tenantId = '', branchId = null }) =>
    managesAt(rights, 'view_analytics', tenantId, branchId),
  load: () => import('./WaiterPerformancePage'),
})
