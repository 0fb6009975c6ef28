import { WifiOff } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'offline-pos-review',
  title: 'Offline POS Review',
  icon: WifiOff,
  portals: ['branch', 'customer', 'admin'],
  right: 'global_admin_support',
  words: 'offline sales',
  props: ({ tenantId, branchId }) => ({ tenantId, branchId }),
  load: () => import('./OfflinePosReview'),
})
