import { LayoutGrid } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'table-layout',
  title: 'Table Layout',
  icon: LayoutGrid,
  about: 'Manage restaurant tables and seating',
  portals: ['branch'],
  menuOption: 'pos.tables',
  needsBranch: true,
  words: 'floor plan seating',
  props: ({ branchId = '' }) => ({ branchId }),
  load: () => import('./TableManagement'),
})
