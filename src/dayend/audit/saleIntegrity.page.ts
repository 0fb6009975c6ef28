import { ListX } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'sale-integrity',
  title: 'Sale Integrity Repair',
  icon: ListX,
  portals: ['branch', 'customer'],
  words: 'sales without items lines orphans reattach',
  load: () => import('./SaleIntegrity'),
})
