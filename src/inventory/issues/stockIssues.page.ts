/*
 * Registers the stock issues page for the branch and customer portals, with its code loaded on
 * demand.
 */
import { PackageMinus } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'stock-issues',
  title: 'Stock Issues',
  icon: PackageMinus,
  portals: ['branch', 'customer'],
  words: 'write off own use staff meal',
  load: () => import('./StockIssuesPage'),
})
