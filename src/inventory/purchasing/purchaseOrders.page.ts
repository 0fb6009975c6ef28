import { ShoppingBag } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'purchase-orders',
  title: 'Purchase Orders',
  icon: ShoppingBag,
  portals: ['branch', 'customer'],
  words: 'po order suppliers buy',
  load: () => import('./PurchaseOrdersPage'),
})
