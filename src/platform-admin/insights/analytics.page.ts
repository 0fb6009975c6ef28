import { BarChart3 } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'reports',
  title: 'Analytics',
  icon: BarChart3,
  portals: ['admin'],
  words: 'growth figures statistics',
  load: () => import('./AnalyticsPage'),
})
