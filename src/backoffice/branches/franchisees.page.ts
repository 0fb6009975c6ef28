import { Users } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'franchisees',
  title: 'Franchisees',
  icon: Users,
  portals: ['customer'],
  headOfficeOnly: true,
  words: 'owners',
  load: () => import('./FranchiseesPage'),
})
