import { AlertCircle } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'reorder-levels',
  title: 'Reorder Levels',
  icon: AlertCircle,
  about: 'Set min/max stock levels per product — auto-suggest POs',
  portals: ['branch'],
  words: 'minimum maximum low stock par',
  load: () => import('@/inventory/reorder-levels/ReorderLevelsPage'),
})
