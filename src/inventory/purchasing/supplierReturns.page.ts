import { PackageMinus } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'supplier-returns',
  title: 'Supplier Returns',
  icon: PackageMinus,
  portals: ['branch', 'customer'],
  words: 'return to supplier refund rtv',
  load: () => import('./SupplierReturns'),
})
