import { Package } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'fc-stock',
  title: 'Firearms Stock',
  icon: Package,
  portals: ['branch'],
  option: 'compliance.firearms',
  needsBranch: true,
  words: 'guns weapons serial units',
  load: () => import('./UnitRegisterList'),
})
