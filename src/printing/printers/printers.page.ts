import { Printer } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'printers',
  title: 'Printers',
  icon: Printer,
  portals: ['branch'],
  needsBranch: true,
  words: 'slip receipt kitchen printer',
  props: ({ branchId = '' }) => ({ branchId }),
  load: () => import('./PrinterSetupPage'),
})
