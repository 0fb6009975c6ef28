import { ShieldAlert } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'security',
  title: 'Security Watchdog',
  icon: ShieldAlert,
  portals: ['admin'],
  words: 'attacks sign-ins sms balance',
  load: () => import('./SecurityPage'),
})
