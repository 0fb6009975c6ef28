import { LayoutDashboard } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'admin-hub',
  title: 'Admin Dashboard',
  icon: LayoutDashboard,
  portals: ['admin'],
  load: () => import('../insights/AdminDashboard'),
})
