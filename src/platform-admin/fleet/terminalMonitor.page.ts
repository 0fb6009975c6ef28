import { Monitor } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'terminal-monitor',
  title: 'Terminal Monitor',
  icon: Monitor,
  portals: ['admin'],
  words: 'tills health',
  load: () => import('./TerminalHealthMonitor'),
})
