import { ScanBarcode } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'barcode-capture',
  title: 'Capture Barcodes',
  icon: ScanBarcode,
  about: 'Walk the store, scan each item, and assign it to a product',
  portals: ['branch', 'customer'],
  words: 'scan',
  load: () => import('./CaptureBarcodes'),
})
