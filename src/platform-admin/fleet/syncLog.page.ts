import { Activity } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'sync-log',
  title: 'Sync Log',
  icon: Activity,
  portals: ['admin'],
  words: 'offline queue uploads',
  load: () => import('./SyncMonitor'),
})
