import { FileText } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'quotes',
  title: 'Quotes',
  icon: FileText,
  about: 'Create and manage quotations',
  portals: ['branch', 'customer'],
  words: 'quotation estimate pro forma',
  load: () => import('./QuotesPage'),
})
