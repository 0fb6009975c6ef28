import { LayoutGrid } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'table-layout',
  title: 'Table Layout',
  icon: LayoutGrid,
  portals: ['branch'],
  menuOption: 'pos.tables',
  needsBranch: true,
  words: 'floor plan seating',
  props: ({ branchId = '' }) => ({ branchId }),
  load: () => import('./TableManagement'),
})
