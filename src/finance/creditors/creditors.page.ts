import { Building2 } from 'lucide-react'
import { keepsSomeBook } from '@/finance/ledger/keptByUser'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'creditors',
  title: 'Creditors',
  icon: Building2,
  portals: ['branch', 'customer'],
  words: 'accounts payable suppliers owing statement',
  right: 'manage_finance',
  serves: keepsSomeBook,
  load: () => import('@/finance/FinanceModulePage'),
  props: ({ tab }) => ({ module: tab }),
})
