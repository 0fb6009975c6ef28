import { Inbox } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'requests',
  title: 'Requests',
  icon: Inbox,
  portals: ['customer'],
  words: 'stores ask',
  load: () => import('./StoreRequestsPage'),
})
