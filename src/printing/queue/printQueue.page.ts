/*
 * Registers the print queue as a branch page, whose component is imported only when `load` runs.
 */
import { Printer } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'print-queue',
  title: 'Print Queue',
  icon: Printer,
  portals: ['branch'],
  needsBranch: true,
  words: 'reprint slip failed',
  props: ({ branchId = '' }) => ({ branchId }),
  load: () => import('./PrintQueuePage'),
})
