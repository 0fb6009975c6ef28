/*
 * Registers the tab of all clients for the admin portal, with its list imported only on load.
 */
import { Building2 } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'customers',
  title: 'All Clients',
  icon: Building2,
  portals: ['admin'],
  words: 'companies tenants',
  load: () => import('./CustomersList'),
})
