import { Barcode } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'barcode-coverage',
  title: 'Barcode Coverage',
  icon: Barcode,
  portals: ['branch', 'customer'],
  words: 'missing barcodes',
  load: () => import('./BarcodeCoverage'),
})
