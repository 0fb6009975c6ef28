import { Printer } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'printers',
  title: 'Printers',
  icon: Printer,
  portals: ['branch'],
  right: 'setup_cashregister',
  needsBranch: true,
  // The designers are reached from here, and have no entry of their own.
  words: 'slip receipt designer logo footer document designer kitchen printer',
  props: ({ branchId = '' }) => ({ branchId }),
  load: () => import('./PrinterSetupPage'),
})
