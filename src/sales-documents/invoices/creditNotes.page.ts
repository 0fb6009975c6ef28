import { FileMinus } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'credit-notes',
  title: 'Credit Notes',
  icon: FileMinus,
  portals: ['branch', 'customer'],
  menuOption: 'nav.sell_buy_groups',
  right: 'manage_finance',
  words: 'refund return reverse invoice',
  props: ({ tab }) => ({ module: tab }),
  load: () => import('@/finance/FinanceModulePage'),
})
