/*
 * Registers the branch portal's tab for deliveries; the list is imported when load is called.
 */
import { ListOrdered } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'deliveries',
  title: 'Open Orders',
  icon: ListOrdered,
  portals: ['branch'],
  words: 'delivery driver collection',
  load: () => import('./DeliveryOrderList'),
})
