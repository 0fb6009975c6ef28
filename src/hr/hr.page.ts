import { Users } from 'lucide-react'
import { officePage } from '@/backoffice/tabs/officePage'

export default officePage({
  key: 'hr',
  title: 'HR & Payroll',
  icon: Users,
  portals: ['branch', 'customer'],
  words: 'staff employees wages salary leave payslip',
  load: () => import('./HrPayrollPage'),
})
