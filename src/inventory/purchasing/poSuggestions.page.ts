import { ShoppingCart } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'po-suggestions',
  title: 'PO Suggestions',
  icon: ShoppingCart,
  portals: ['customer'],
  words: 'reorder replenish order suggestions',
  load: () => import('./PoSuggestionsPage'),
})
