import { Layers } from 'lucide-react'
import { isAdministratorRole } from '@/frame/permissions/rightsWatch'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'settings',
  title: 'Settings',
  icon: Layers,
  portals: ['branch', 'customer', 'admin'],
  words: 'settings company details logo vat number theme profile',
  serves: ({ rights }) => isAdministratorRole(rights.role),
  load: () => import('./SettingsHub'),
})
