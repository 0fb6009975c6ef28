import { Gift } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'combos',
  title: 'Combos',
  icon: Gift,
  about: 'Create grouped deals like Burger + Chips + Drink',
  portals: ['branch', 'customer'],
  menuOption: 'catalogue.combos',
  words: 'bundle meal deal',
  load: () => import('./CombosPage'),
})
