import { Activity } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'web-analytics',
  title: 'Website Analytics',
  icon: Activity,
  portals: ['admin'],
  words: 'visitors site traffic',
  load: () => import('./WebAnalyticsPage'),
})
