/*
 * Describes the clients page to the office frame; its component is imported only when load runs.
 */
import { Building2 } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'clients',
  title: 'Clients',
  icon: Building2,
  portals: ['branch'],
  menuOption: 'docs.client_cards',
  words: 'customers business accounts',
  load: () => import('./ClientsPage'),
})
