/*
 * Registers the goods received page with its title, icon, portals and search words.
 */
import { Truck } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'grv',
  title: 'Receive / GRV',
  icon: Truck,
  portals: ['branch', 'customer'],
  words: 'goods received receiving delivery supplier invoice',
})
