import { Beaker } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'demo-hub',
  title: 'Demo & Testing',
  icon: Beaker,
  portals: ['admin'],
  load: () => import('./DemoHub'),
})
