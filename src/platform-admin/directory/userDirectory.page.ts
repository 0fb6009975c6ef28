/*
 * Registers the user directory as an admin page and loads its component on demand.
 */
import { Users } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'user-directory',
  title: 'User Directory',
  icon: Users,
  portals: ['admin'],
  words: 'staff people accounts',
  load: () => import('./UserDirectory'),
})
