import { Activity } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'web-analytics',
  title: 'Website Analytics',
  icon: Activity,
  portals: ['admin'],
  words: 'visitors site traffic',
  load: () => import('./WebAnalyticsPage'),
})
