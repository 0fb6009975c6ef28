import { Package } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'stock',
  title: 'Stock',
  icon: Package,
  portals: ['branch', 'customer'],
  words: 'inventory on hand quantity adjust',
  load: () => import('./StockManagementPanel'),
})
