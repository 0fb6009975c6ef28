import { ShieldAlert } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'admin-audit',
  title: 'Admin Audit Log',
  icon: ShieldAlert,
  portals: ['branch', 'customer'],
  words: 'who changed history',
  load: () => import('./AdminAuditLog'),
})
