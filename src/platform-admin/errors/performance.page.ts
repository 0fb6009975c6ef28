import { Activity } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'performance',
  title: 'Performance',
  icon: Activity,
  portals: ['admin'],
  words: 'speed slow',
  load: () => import('./PerformancePage'),
})
