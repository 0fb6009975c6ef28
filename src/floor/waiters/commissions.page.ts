import { DollarSign } from 'lucide-react'
import { isManagerRole } from '@/backoffice/permissions/useMayManage'
import { officePage } from '@/backoffice/tabs/officePage'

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
