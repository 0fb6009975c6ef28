import { ArrowRightLeft } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'integration',
  title: 'TQ Online Sync',
  icon: ArrowRightLeft,
  portals: ['admin'],
  words: 'partner site pairing events',
  load: () => import('./IntegrationHub'),
})
