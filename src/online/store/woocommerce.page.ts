import { ShoppingBag } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'woocommerce',
  title: 'Online Store',
  icon: ShoppingBag,
  portals: ['branch'],
  words: 'web shop website e-commerce',
  load: () => import('./WooCommerceStoreSettings'),
})
