import { MapPin } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'stock-points',
  title: 'Stock Points',
  icon: MapPin,
  portals: ['branch'],
  words: 'bar kitchen store room',
  load: () => import('./StockPoints'),
})
