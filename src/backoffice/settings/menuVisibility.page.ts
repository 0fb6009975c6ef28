import { UtensilsCrossed } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'menu-visibility',
  title: 'POS Menu Visibility',
  icon: UtensilsCrossed,
  portals: ['branch'],
  words: 'till menu hide',
  load: () => import('./MenuVisibilityPage'),
})
