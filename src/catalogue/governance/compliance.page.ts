import { HeartPulse } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'compliance',
  title: 'Compliance',
  icon: HeartPulse,
  portals: ['customer'],
  words: 'standards score',
  load: () => import('./ComplianceHealthPage'),
})
