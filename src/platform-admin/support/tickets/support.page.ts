import { Ticket } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'support',
  title: 'Tickets',
  icon: Ticket,
  portals: ['admin'],
  words: 'help desk complaints',
  load: () => import('./SupportTicketsConsole'),
})
