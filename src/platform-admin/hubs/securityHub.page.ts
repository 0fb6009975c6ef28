import { ShieldAlert } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'security-hub',
  title: 'Security',
  icon: ShieldAlert,
  portals: ['admin'],
  load: () => import('./SecurityHub'),
})
