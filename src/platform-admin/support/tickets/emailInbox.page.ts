import { Mail } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'email-inbox',
  title: 'Email Inbox',
  icon: Mail,
  portals: ['admin'],
  words: 'mail',
  load: () => import('./EmailInbox'),
})
