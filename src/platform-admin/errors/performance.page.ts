import { Activity } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'performance',
  title: 'Performance',
  icon: Activity,
  about: 'API latency, database query time and error rates across the platform',
  portals: ['admin'],
  words: 'speed slow',
  load: () => import('./PerformancePage'),
})
