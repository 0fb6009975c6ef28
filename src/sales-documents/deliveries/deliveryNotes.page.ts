import { Truck } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'delivery-notes',
  title: 'Delivery Notes',
  icon: Truck,
  about: 'Pick, dispatch and confirm delivery',
  portals: ['branch', 'customer'],
  menuOption: 'nav.sell_buy_groups',
  words: 'dispatch',
  load: () => import('./DeliveryNotesPage'),
})
