import { ShoppingCart } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'pos',
  title: 'Point of Sale',
  icon: ShoppingCart,
  portals: ['branch'],
  words: 'till sell checkout',
  load: () => import('./TerminalSalesNotice'),
})
