import { HandCoins } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'deposit-items',
  title: 'Deposit Items',
  icon: HandCoins,
  about: 'Returnable bottles, crates and containers.',
  portals: ['customer'],
  menuOption: 'ops.empties_deposits',
  words: 'bottles crates returnable',
  load: () => import('./DepositItemsPage'),
})
