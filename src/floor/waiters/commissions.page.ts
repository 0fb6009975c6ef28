import { DollarSign } from 'lucide-react'
import { isManagerRole } from '@/frame/permissions/useMayManage'
import { officePage } from '@/frame/tabs/officePage'

export default officePage({
  key: 'commissions',
  title: 'Commissions',
  icon: DollarSign,
  about: 'Sales-based commission tracking and payout',
  portals: ['branch'],
  words: 'waiters pay tips staff',
  serves: ({ rights }) => isManagerRole(rights.role),
  load: () => import('./WaiterCommissionsPage'),
})
