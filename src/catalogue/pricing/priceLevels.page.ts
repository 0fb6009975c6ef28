import { Tags } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'price-levels',
  title: 'Price Levels',
  icon: Tags,
  portals: ['customer'],
  words: 'price list wholesale staff price',
  load: () => import('./PriceLevelsPage'),
})
