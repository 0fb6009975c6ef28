import { Bot } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'tester',
  title: 'AI Tester',
  icon: Bot,
  portals: ['admin'],
  words: 'qa',
  load: () => import('./AiTester'),
})
