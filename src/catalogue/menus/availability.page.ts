import { Timer } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'availability',
  title: 'Availability',
  icon: Timer,
  portals: ['branch', 'customer'],
  words: 'time of day hours schedule',
  load: () => import('./AvailabilityTemplatesPage'),
})
