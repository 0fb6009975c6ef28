import { ShieldAlert } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'security-hub',
  title: 'Security',
  icon: ShieldAlert,
  portals: ['admin'],
  load: () => import('./SecurityHub'),
})
