import { Recycle } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'empties',
  title: 'Empties Counter',
  icon: Recycle,
  portals: ['branch', 'customer'],
  menuOption: 'ops.empties_deposits',
  words: 'bottles crates returnable deposit',
  serves: ({ branchId }) => branchId !== undefined,
  load: () => import('./EmptiesCounterPage'),
})
