import { Users } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'admin-users-hub',
  title: 'Users',
  icon: Users,
  portals: ['admin'],
  load: () => import('./UsersHub'),
  words: 'staff people administrators',
})
