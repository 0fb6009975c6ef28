import { Bot } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'zippie-help',
  title: 'Zippi Help',
  icon: Bot,
  portals: ['admin'],
  words: 'questions',
  load: () => import('./HelpInsights'),
})
