import { Activity } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'platform-bi',
  title: 'Platform BI',
  icon: Activity,
  portals: ['admin'],
  words: 'statistics',
  load: () => import('../insights/PlatformBiDashboard'),
})
