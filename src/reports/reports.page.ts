import { BarChart3 } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'reports',
  title: 'Reports',
  icon: BarChart3,
  portals: ['branch', 'customer'],
  words: 'sales turnover figures statistics',
  props: ({ branchId }) => ({ fixedBranchId: branchId }),
  load: () => import('./center/ReportsCenter'),
})
