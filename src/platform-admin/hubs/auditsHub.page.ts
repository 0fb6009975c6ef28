import { Activity } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'audits-hub',
  title: 'Audits',
  icon: Activity,
  portals: ['admin'],
  load: () => import('./AuditsHub'),
})
