import { BarChart3 } from 'lucide-react'
import { managesAt } from '@/frame/permissions/managesAt'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'reports',
  title: 'Reports',
  icon: BarChart3,
  portals: ['branch', 'customer'],
  words: 'sales turnover figures statistics',
  props: ({ branchId }) => ({ fixedBranchId: branchId }),
  serves: ({ rights, tenantId = '', branchId = null }) =>
    managesAt(rights, 'view_analytics', tenantId, branchId),
  load: () => import('./center/ReportsCenter'),
})
