import { PackageMinus } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'supplier-returns',
  title: 'Supplier Returns',
  icon: PackageMinus,
  about: 'Return goods to a supplier and raise the corresponding credit',
  portals: ['branch', 'customer'],
  words: 'return to supplier refund rtv',
  load: () => import('./SupplierReturns'),
})
