import { Beaker } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'demo-seed-audit',
  title: 'Demo Runs',
  icon: Beaker,
  portals: ['admin'],
  load: () => import('./DemoRunList'),
})
