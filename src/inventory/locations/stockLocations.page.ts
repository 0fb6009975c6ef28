import { Warehouse } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'stock-locations',
  title: 'Stock Locations',
  icon: Warehouse,
  about: 'Per-branch sub-locations, on-hand levels, and transfers',
  portals: ['branch'],
  words: 'warehouse bin shelf',
  load: () => import('./StockLocations'),
})
