import { Layers } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'product-groups',
  title: 'Stock Groups',
  icon: Layers,
  about: 'Group SKUs by brand/family for combined reporting & bulk price updates',
  portals: ['customer'],
  words: 'departments categories',
  load: () => import('./StockGroupsPage'),
})
