import { Mail } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'email-inbox',
  title: 'Email Inbox',
  icon: Mail,
  about: 'All emails sent by the system and replies received',
  portals: ['admin'],
  words: 'mail',
  load: () => import('./EmailInbox'),
})
