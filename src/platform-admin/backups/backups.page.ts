import { Shield } from 'lucide-react'
import { isAdministratorRole } from '@/frame/permissions/rightsWatch'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'backups',
  title: 'Backup & Restore',
  icon: Shield,
  about: 'One-click full backup creates snapshots at every level — restore exactly what you need',
  portals: ['branch', 'customer', 'admin'],
  words: 'export recover',
  serves: ({ rights }) => isAdministratorRole(rights.role),
  load: () => import('./BackupRestoreManager'),
})
