import { Lock } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'pricing',
  title: 'Pricing',
  icon: Lock,
  portals: ['customer'],
  words: 'price rules locked prices',
  load: () => import('./PriceGovernancePage'),
})
