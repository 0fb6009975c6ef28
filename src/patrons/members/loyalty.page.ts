import { Users } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'loyalty',
  title: 'Patrons',
  icon: Users,
  portals: ['branch'],
  words: 'customers members points rewards',
  load: () => import('../loyalty/LoyaltyPage'),
})
