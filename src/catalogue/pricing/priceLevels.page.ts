import { Tags } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'price-levels',
  title: 'Price Levels',
  icon: Tags,
  about: 'Tiered pricing applied automatically when a customer is selected at POS',
  portals: ['customer'],
  words: 'price list wholesale staff price',
  load: () => import('./PriceLevelsPage'),
})
