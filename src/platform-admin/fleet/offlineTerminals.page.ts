import { WifiOff } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'offline-terminals',
  title: 'Offline Terminals',
  icon: WifiOff,
  portals: ['admin'],
  words: 'tills down',
  load: () => import('./OfflineTerminalsPanel'),
})
