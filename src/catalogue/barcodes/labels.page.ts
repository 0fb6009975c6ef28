import { Tag } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'labels',
  title: 'Labels',
  icon: Tag,
  about: 'Design and print product labels',
  portals: ['branch', 'customer'],
  words: 'barcode shelf price tag print',
  load: () => import('./BarcodeLabels'),
})
