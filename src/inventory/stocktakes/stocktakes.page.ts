import { ClipboardList } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'stocktakes',
  title: 'Counts',
  icon: ClipboardList,
  portals: ['branch', 'customer'],
  words: 'stock take stocktake count stock inventory',
  load: () => import('./StocktakesPage'),
})
