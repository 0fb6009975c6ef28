import { Network } from 'lucide-react'
import { isManagerRole } from '@/frame/permissions/useMayManage'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'sharing-governance',
  title: 'Governance',
  icon: Network,
  portals: ['branch', 'customer'],
  words: 'share head office branches rules',
  serves: ({ rights }) => isManagerRole(rights.role),
  load: () => import('./SharingGovernancePage'),
})
