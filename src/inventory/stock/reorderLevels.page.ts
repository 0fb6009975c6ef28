import { AlertCircle } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'reorder-levels',
  title: 'Reorder Levels',
  icon: AlertCircle,
  portals: ['branch'],
  words: 'minimum maximum low stock par',
  load: () => import('@/inventory/reorder-levels/ReorderLevels'),
})
