import { Users } from 'lucide-react'
import { HR_SECTIONS } from '@/hr/hrSections'
import { tabPath } from '../tabs/officePage'
import type { NavMenuGroup } from './navMenu'

/** The same at head office and in stores. Everybody finds the way to his own payslips here. */
export const HR_MENU: NavMenuGroup = {
  label: 'HR & Payroll',
  icon: Users,
  path: tabPath('hr'),
  items: [
    ...HR_SECTIONS.map(({ hr, label, icon }) => ({ title: label, path: tabPath(`hr&hr=${hr}`), icon })),
    { title: 'Self-Service Portal', path: '/employee-portal', icon: Users },
  ],
}
