/*
 * Registers the office page for the dealer settings, under the same option and right as the
 * returns page.
 */
import { Shield } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'fc-settings',
  title: 'Dealer Settings',
  icon: Shield,
  portals: ['branch'],
  option: 'compliance.firearms',
  words: 'guns firearms licence',
  right: 'manage_firearms_register',
  // Unlike its two neighbours it doesn't set needsBranch; the settings can also be those of the
  // whole company.
  load: () => import('./FirearmsDealerSettings'),
})
