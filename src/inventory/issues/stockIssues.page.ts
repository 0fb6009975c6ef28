import { PackageMinus } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'stock-issues',
  title: 'Stock Issues',
  icon: PackageMinus,
  portals: ['branch', 'customer'],
  words: 'staff meal own use write off',
  load: () => import('./StockIssues'),
})
