import { Shield } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'permission-templates',
  title: 'Permission Templates',
  icon: Shield,
  portals: ['customer'],
  words: 'roles rights access',
  load: () => import('./PermissionTemplates'),
})
