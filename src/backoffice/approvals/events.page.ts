import { Activity } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'events',
  title: 'Events',
  icon: Activity,
  portals: ['admin'],
  load: () => import('./EventFeed'),
})
