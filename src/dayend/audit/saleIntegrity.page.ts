import { ListX } from 'lucide-react'
import { managesAt } from '@/frame/permissions/managesAt'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'sale-integrity',
  title: 'Sale Integrity Repair',
  icon: ListX,
  portals: ['branch', 'customer'],
  words: 'sales without items lines orphans reattach',
  serves: ({ rights, tenantId = '', branchId = null }) =>
    managesAt(rights, 'manage_finance', tenantId, branchId),
  load: () => import('./SaleIntegrity'),
})
