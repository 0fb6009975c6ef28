/*
 * Describes the layout designer as a page of the branch portal, whose component is imported only
 * on load.
 */
import { LayoutDashboard } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'pos-layout',
  title: 'POS Screen Layout',
  icon: LayoutDashboard,
  portals: ['branch'],
  needsBranch: true,
  words: 'till buttons tiles',
  load: () => import('./PosLayoutDesigner'),
  props: ({ branchId = '' }) => ({ branchId }),
})
