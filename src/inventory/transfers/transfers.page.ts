/*
 * Registers the transfers page for the branch and customer portals and loads it on demand.
 */
import { ArrowRightLeft } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'transfers',
  title: 'Transfers',
  icon: ArrowRightLeft,
  portals: ['branch', 'customer'],
  words: 'move stock between branches',
  load: () => import('./StockTransfers'),
})
