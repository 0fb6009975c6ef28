/*
 * Offers the stores list as a tab in both portals, loading its page on demand.
 */
import { Store } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'branches',
  title: 'Stores',
  icon: Store,
  portals: ['customer', 'admin'],
  words: 'shops branch',
  load: () => import('./BranchesPage'),
})
