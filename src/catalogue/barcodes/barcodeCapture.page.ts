import { ScanBarcode } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'barcode-capture',
  title: 'Capture Barcodes',
  icon: ScanBarcode,
  portals: ['branch', 'customer'],
  words: 'scan',
  load: () => import('./CaptureBarcodes'),
})
