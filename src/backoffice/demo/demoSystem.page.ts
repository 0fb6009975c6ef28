import { TestTube2 } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'demo-system',
  title: 'Demo System',
  icon: TestTube2,
  portals: ['customer', 'admin'],
  words: 'training sample data',
  load: () => import('./DemoSystemPanel'),
})
