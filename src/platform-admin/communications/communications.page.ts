import { Megaphone } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'communications',
  title: 'Broadcast Notifications',
  icon: Megaphone,
  portals: ['admin'],
  words: 'notices announcement message email log',
  load: () => import('./CommunicationsLog'),
})
