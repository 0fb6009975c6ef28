import { Receipt } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'sales-invoices',
  title: 'Invoices',
  icon: Receipt,
  portals: ['branch', 'customer'],
  menuOption: 'nav.sell_buy_groups',
  right: 'manage_finance',
  words: 'tax invoice bill',
  props: ({ tab }) => ({ module: tab }),
  load: () => import('@/finance/FinanceModulePage'),
})
