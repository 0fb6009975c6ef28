/*
 * Registers the branch portal's tab for platform orders, tied to a menu option; the page is
 * imported on load.
 */
import { ShoppingCart } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'platform-orders',
  title: 'Online Orders',
  icon: ShoppingCart,
  portals: ['branch'],
  menuOption: 'ops.delivery_platforms',
  words: 'delivery platforms web orders app orders',
  load: () => import('./PlatformOrdersPage'),
})
