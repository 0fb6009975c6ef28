/*
 * Declares the branch portal's page for designing slips, whose component is imported only when
 * `load` is called.
 */
import { ScrollText } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'document-designer',
  title: 'Document Designer',
  icon: ScrollText,
  portals: ['branch'],
  needsBranch: true,
  under: 'printers',
  words: 'kitchen slip bar order cash-up print layout',
  load: () => import('./DocumentDesigner'),
})
