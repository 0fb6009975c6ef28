import { FileText } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'document-layouts',
  title: 'Document Layouts',
  icon: FileText,
  about: 'A4 quote, sales-order, delivery-note, invoice, credit-note and statement layouts.',
  portals: ['branch', 'customer'],
  menuOption: 'nav.sell_buy_groups',
  words: 'template logo invoice slip',
  load: () => import('./DocumentLayoutsPage'),
})
