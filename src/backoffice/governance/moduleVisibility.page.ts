import { Lock } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'module-visibility',
  title: 'Module Visibility',
  icon: Lock,
  portals: ['branch', 'customer'],
  words: 'hide modules features',
  load: () => import('./ModuleVisibilityPage'),
})
