import { Activity } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'system-health',
  title: 'System Health',
  icon: Activity,
  portals: ['admin'],
  words: 'status uptime',
  load: () => import('./SystemHealthPage'),
})
