import { Megaphone } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'communications',
  title: 'Broadcast Notifications',
  icon: Megaphone,
  about: 'Email audit log — track every outbound email across the platform',
  portals: ['admin'],
  words: 'notices announcement message email log',
  load: () => import('./CommunicationsLog'),
})
