import { Lock } from 'lucide-react'
import { isAdministratorRole } from '@/frame/permissions/rightsWatch'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'module-visibility',
  title: 'Module Visibility',
  icon: Lock,
  portals: ['branch', 'customer'],
  words: 'hide modules features',
  serves: ({ rights }) => isAdministratorRole(rights.role),
  load: () => import('./ModuleVisibilityPage'),
})
