import { MessageCircle } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'chat',
  title: 'Live Chat',
  icon: MessageCircle,
  portals: ['admin'],
  words: 'messages',
  load: () => import('./LiveChatConsole'),
})
