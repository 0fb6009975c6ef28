import { Activity } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'cloud-usage',
  title: 'Cloud Usage',
  icon: Activity,
  portals: ['admin'],
  words: 'cost',
  load: () => import('./CloudUsagePage'),
})
