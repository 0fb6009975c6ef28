/*
 * Registers the office page for the firearms registers, with its menu details, required right and
 * need for a branch.
 */
import { ClipboardList } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'fc-registers',
  title: 'Registers',
  icon: ClipboardList,
  portals: ['branch'],
  option: 'compliance.firearms',
  words: 'guns saps',
  right: 'view_firearms_register',
  needsBranch: true,
  // The screen's code is fetched when load is called, not with the menu.
  load: () => import('./FirearmsRegisters'),
})
