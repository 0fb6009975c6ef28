import { Mail } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'email-audit-gaps',
  title: 'Email Audit Gaps',
  icon: Mail,
  portals: ['admin'],
  words: 'mail',
  load: () => import('./EmailGapMonitor'),
})
