import { MapPin } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'stock-points',
  title: 'Stock Points',
  icon: MapPin,
  about: 'Sub-branch selling locations (Bar 1, Bar 2, Kitchen Front)',
  portals: ['branch'],
  words: 'bar kitchen store room',
  load: () => import('./StockPointsPage'),
})
