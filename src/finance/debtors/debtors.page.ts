/*
 * Describes the Debtors tab to the office frame; its page is imported only when `load` is called,
 * and receives the tab as its `module`.
 */
import { CreditCard } from 'lucide-react'
import { keepsSomeBook } from '@/finance/ledger/keptByUser'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'debtors',
  title: 'Debtors',
  icon: CreditCard,
  portals: ['branch', 'customer'],
  menuOption: 'nav.sell_buy_groups',
  right: 'manage_finance',
  words: 'accounts receivable owed statement age analysis',
  props: ({ tab }) => ({ module: tab }),
  serves: keepsSomeBook,
  load: () => import('@/finance/FinanceModulePage'),
})
