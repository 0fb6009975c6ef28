import { UserCog } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'agents',
  title: 'Agents',
  icon: UserCog,
  portals: ['admin'],
  words: 'support staff',
  load: () => import('./SupportAgentsPage'),
})
