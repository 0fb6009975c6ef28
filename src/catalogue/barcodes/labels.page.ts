import { Tag } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'labels',
  title: 'Labels',
  icon: Tag,
  portals: ['branch', 'customer'],
  words: 'barcode shelf price tag print',
  load: () => import('./BarcodeLabels'),
})
