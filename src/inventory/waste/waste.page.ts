/*
 * Registers the waste page for the branch portal and loads it on demand.
 */
import { Trash2 } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'waste',
  title: 'Waste',
  icon: Trash2,
  portals: ['branch'],
  words: 'wastage spoilage breakage write off adjustment',
  load: () => import('./WasteAdjustments'),
})
