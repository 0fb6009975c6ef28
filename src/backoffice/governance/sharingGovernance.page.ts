import { Network } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'sharing-governance',
  title: 'Governance',
  icon: Network,
  portals: ['branch', 'customer'],
  words: 'share head office branches rules',
  load: () => import('./SharingGovernancePage'),
})
