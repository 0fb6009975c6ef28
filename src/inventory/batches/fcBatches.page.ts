/*
 * Describes the batch page for the branch portal and imports its component when load is called.
 */
import { Package } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'fc-batches',
  title: 'Batches & Expiry',
  icon: Package,
  portals: ['branch'],
  option: 'trace.batch_tracking',
  words: 'lot batch expiry sell by best before',
  load: () => import('./BatchExpiryList'),
})
