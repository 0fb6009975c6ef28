import { Gift } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'vouchers',
  title: 'Vouchers',
  icon: Gift,
  portals: ['branch', 'customer'],
  words: 'gift card coupon',
  load: () => import('./VouchersPage'),
})
