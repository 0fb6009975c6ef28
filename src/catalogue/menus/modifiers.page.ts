/*
 * Registers the modifiers page for the branch and customer portals; its component is imported only
 * when `load` is called.
 */
import { Settings2 } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'modifiers',
  title: 'Modifiers',
  icon: Settings2,
  portals: ['branch', 'customer'],
  menuOption: 'catalogue.modifiers',
  words: 'extras options add-ons',
  load: () => import('./ModifierGroupsPage'),
})
