import { Megaphone } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'promotions',
  title: 'Promotions',
  icon: Megaphone,
  portals: ['branch', 'customer'],
  words: 'specials discount happy hour',
  load: () => import('./PromotionsPage'),
})
