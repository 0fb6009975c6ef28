import { Scale } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'balance-audit',
  title: 'Balance Audit',
  icon: Scale,
  portals: ['branch', 'customer'],
  words: 'reconcile difference ledger cash-up payments unposted',
  load: () => import('./BalanceAudit'),
})
