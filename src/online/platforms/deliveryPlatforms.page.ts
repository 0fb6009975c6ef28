import { Truck } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'delivery-platforms',
  title: 'Delivery Platforms',
  icon: Truck,
  portals: ['admin'],
  words: 'uber eats mr d webhook',
  load: () => import('./DeliveryPlatforms'),
})
