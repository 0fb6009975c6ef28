/*
 * Registers a page entry for the branch portal that redirects to the kitchen's stations tab.
 */
import { UtensilsCrossed } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'kitchen-stations',
  title: 'KDS Stations',
  icon: UtensilsCrossed,
  portals: ['branch'],
  redirectTo: '/kitchen?tab=stations',
})
