import { Users } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'users',
  title: 'Users',
  icon: Users,
  portals: ['branch', 'customer', 'admin'],
  opens: 'user',
  load: () => import('./UsersPage'),
  words: 'staff people employees waiters cashiers pin password',
})
