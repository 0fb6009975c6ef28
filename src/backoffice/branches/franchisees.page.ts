/*
 * Offers the company's franchisees as a tab for head office, loaded on demand.
 */
import { Users } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'franchisees',
  title: 'Franchisees',
  icon: Users,
  portals: ['customer'],
  headOfficeOnly: true,
  words: 'owners',
  load: () => import('./FranchiseesPage'),
})
