import { Megaphone } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'promotions',
  title: 'Promotions',
  icon: Megaphone,
  about: 'Manage time-based pricing and specials',
  portals: ['branch', 'customer'],
  words: 'specials discount happy hour',
  load: () => import('./PromotionsPage'),
})
