import { Network } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'tree',
  title: 'Client Tree',
  icon: Network,
  portals: ['admin'],
  words: 'companies franchise hierarchy',
  load: () => import('./ClientFranchiseTree'),
})
