import { Shield } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'popia',
  title: 'POPIA Compliance',
  icon: Shield,
  portals: ['customer', 'admin'],
  words: 'privacy personal data',
  load: () => import('./PrivacyPage'),
})
