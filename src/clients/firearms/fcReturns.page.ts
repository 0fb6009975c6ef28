/*
 * Registers the office page for weekly returns, which asks for the managing right where the
 * registers ask for viewing.
 */
import { FileText } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'fc-returns',
  title: 'SAPS Returns',
  icon: FileText,
  portals: ['branch'],
  option: 'compliance.firearms',
  words: 'guns police',
  right: 'manage_firearms_register',
  needsBranch: true,
  // Imported on demand, which keeps the panel out of the first download.
  load: () => import('./CfrReturnsPanel'),
})
