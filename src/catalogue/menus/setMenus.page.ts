/*
 * Registers the set menus page for the branch and customer portals; its component is imported only
 * when `load` is called.
 */
import { Layers } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'set-menus',
  title: 'Set Menus',
  icon: Layers,
  portals: ['branch', 'customer'],
  menuOption: 'catalogue.set_menus',
  words: 'course buffet fixed price',
  load: () => import('./SetMenusPage'),
})
