import { Settings } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'branch-settings',
  title: 'Branch Details',
  icon: Settings,
  portals: ['branch'],
  words: 'store shop address phone receipt',
  needsBranch: true,
  load: () => import('./BranchDetailsPage'),
})
