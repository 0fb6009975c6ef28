import { Upload } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'import',
  title: 'Import CSV',
  icon: Upload,
  about: 'Import products from CSV file',
  portals: ['branch', 'customer'],
  words: 'upload spreadsheet stock',
  load: () => import('./BulkStockImport'),
})
