import { Truck } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'grv',
  title: 'Receive / GRV',
  icon: Truck,
  portals: ['branch', 'customer'],
  right: 'edit_goods_received',
  words: 'goods received receiving delivery supplier invoice',
  load: () => import('./GoodsReceivedPage'),
})
