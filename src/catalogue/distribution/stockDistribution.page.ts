/*
 * Registers the page for the branch and customer portals.
 */
import { Split } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'stock-distribution',
  title: 'Stock Distribution',
  icon: Split,
  portals: ['branch', 'customer'],
  words: 'share products branches listing',
  // Imported only when `load` is called.
  load: () => import('./StockDistributionPage'),
})
