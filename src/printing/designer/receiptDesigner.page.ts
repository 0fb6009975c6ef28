/*
 * Declares the branch portal's page for designing receipts; calling `load` is what imports its
 * component.
 */
import { ReceiptText } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'receipt-designer',
  title: 'Receipt Designer',
  icon: ReceiptText,
  portals: ['branch'],
  needsBranch: true,
  under: 'printers',
  words: 'slip footer logo vat number paper',
  load: () => import('./ReceiptDesigner'),
})
