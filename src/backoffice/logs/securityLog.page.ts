import { ShieldAlert } from 'lucide-react'
import { isManagerRole } from '@/frame/permissions/useMayManage'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'security-log',
  title: 'Security Log',
  icon: ShieldAlert,
  about: 'Track voids, discounts, cancellations, and suspicious activity',
  portals: ['branch', 'customer'],
  words: 'void refund discount fraud audit',
  serves: ({ rights }) => isManagerRole(rights.role),
  load: () => import('./SecurityAuditLog'),
})
