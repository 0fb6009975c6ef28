import { Truck } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'delivery-platforms',
  title: 'Delivery Platforms',
  icon: Truck,
  about: 'Manage Uber Eats and Mr D Food integrations',
  portals: ['admin'],
  words: 'uber eats mr d webhook',
  load: () => import('./DeliveryPlatformsPage'),
})
