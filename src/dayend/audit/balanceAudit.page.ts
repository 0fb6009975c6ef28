import { Scale } from 'lucide-react'
import { managesAt } from '@/frame/permissions/managesAt'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'balance-audit',
  title: 'Balance Audit',
  icon: Scale,
  portals: ['branch', 'customer'],
  words: 'reconcile difference ledger cash-up payments unposted',
  serves: ({ rights, tenantId = '', branchId = null }) =>
    managesAt(rights, 'manage_finance', tenantId, branchId),
  load: () => import('./BalanceAudit'),
})
