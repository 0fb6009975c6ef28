import { ShieldAlert } from 'lucide-react'
import { isManagerRole } from '@/frame/permissions/useMayManage'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'admin-audit',
  title: 'Admin Audit Log',
  icon: ShieldAlert,
  about: 'Privileged actions: role changes, permissions, deletions, backups, ROBOT- data tools.',
  portals: ['branch', 'customer'],
  words: 'who changed history',
  serves: ({ rights }) => isManagerRole(rights.role),
  load: () => import('./AdminAuditLog'),
})
