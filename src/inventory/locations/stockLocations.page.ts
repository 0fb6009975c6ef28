import { Warehouse } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'stock-locations',
  title: 'Stock Locations',
  icon: Warehouse,
  portals: ['branch'],
  words: 'warehouse bin shelf',
  load: () => import('./StockLocations'),
})
