import { ReceiptText } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'receipt-designer',
  title: 'Receipt Designer',
  icon: ReceiptText,
  portals: ['branch'],
  needsBranch: true,
  words: 'slip footer logo vat number paper',
  load: () => import('./ReceiptDesigner'),
})
