import { Shield } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'backups',
  title: 'Backup & Restore',
  icon: Shield,
  portals: ['branch', 'customer', 'admin'],
  words: 'export recover',
  load: () => import('./BackupRestoreManager'),
})
