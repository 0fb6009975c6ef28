import { Mail } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'email-audit-gaps',
  title: 'Email Audit Gaps',
  icon: Mail,
  portals: ['admin'],
  words: 'mail',
  load: () => import('./EmailGapMonitor'),
})
