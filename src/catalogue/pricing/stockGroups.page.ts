import { Layers } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'product-groups',
  title: 'Stock Groups',
  icon: Layers,
  portals: ['customer'],
  words: 'departments categories',
  load: () => import('./StockGroupsPage'),
})
