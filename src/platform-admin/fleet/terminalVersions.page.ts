import { Monitor } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'terminal-versions',
  title: 'Terminal Versions',
  icon: Monitor,
  portals: ['admin'],
  words: 'tills update release',
  load: () => import('./TerminalVersionsPanel'),
})
