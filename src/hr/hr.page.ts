import { Users } from 'lucide-react'
import { officePage } from '@/frame/tabs/officePage'
import { HR_SECTIONS } from './hrSections'

export default officePage({
  key: 'hr',
  title: 'HR & Payroll',
  icon: Users,
  portals: ['branch', 'customer'],
  parts: HR_SECTIONS.map(({ hr, label, ...section }) => ({ ...section, title: label, query: `hr=${hr}` })),
  load: () => import('./HrPayrollPage'),
})
