import { ClipboardList } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'sales-orders',
  title: 'Sales Orders',
  icon: ClipboardList,
  about: 'Customer commitments: allocate, deliver in parts, and invoice against delivered quantity',
  portals: ['branch', 'customer'],
  menuOption: 'nav.sell_buy_groups',
  words: 'customer order back order',
  load: () => import('./SalesOrdersPage'),
})
