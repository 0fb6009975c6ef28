/*
 * Describes the cash-up page of the branch portal, whose component is imported only when load is
 * called.
 */
import { Calculator } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'cashup',
  title: 'Cash Up',
  icon: Calculator,
  portals: ['branch'],
  needsBranch: true,
  words: 'cash count drawer float shift till balance refund closed days late sales',
  load: () => import('./CashUpHub'),
})
