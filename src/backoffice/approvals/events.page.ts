/*
 * Registers the event feed as an admin page, loading its component on demand.
 */
import { Activity } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'events',
  title: 'Events',
  icon: Activity,
  portals: ['admin'],
  load: () => import('./EventFeed'),
})
