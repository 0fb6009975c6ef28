import {
  Briefcase,
  Building2,
  CalendarCheck,
  CalendarClock,
  CalendarHeart,
  ChartColumn,
  Clock,
  Landmark,
  Layers,
  type LucideIcon,
  PartyPopper,
  Repeat,
  Scale,
  Users,
  Wallet,
} from 'lucide-react'
import type { ComponentType } from 'react'

/** Papers and leave of people; and their pay, with all that tells it. Managers hold both by their role. */
export type HrRight = 'manage_staff' | 'pay_staff'

export interface HrProps {
  tenantId: string
  /** The store whose records are shown; null for those of head office. */
  branchId: string | null
}

export interface HrSection {
  /** The section is at `/dashboard?tab=hr&hr=<hr>`. */
  hr: string
  label: string
  /** What else people call it: the palette finds it by these words too. */
  words?: string
  icon: LucideIcon
  /** Open to whoever holds one of them where the records are. */
  rights: readonly HrRight[]
  /** Covers all stores, so it takes the right for the whole company. */
  companyWide?: true
  /** Lists the same rows whichever store is chosen. */
  unscoped?: true
  /** Loads the module whose default export is the section. */
  load: () => Promise<{ default: ComponentType<HrProps> }>
}

/** In the order of their tabs. The menus list them too. */
export const HR_SECTIONS: readonly HrSection[] = [
  {
    hr: 'employees',
    label: 'Employees',
    words: 'personnel staff',
    icon: Users,
    rights: ['manage_staff', 'pay_staff'],
    load: () => import('./employees/EmployeeList'),
  },
  {
    hr: 'leave-requests',
    label: 'Leave Requests',
    icon: CalendarCheck,
    rights: ['manage_staff'],
    load: () => import('./leave/LeaveRequestList'),
  },
  {
    hr: 'leave-balances',
    label: 'Leave Balances',
    icon: CalendarClock,
    rights: ['manage_staff'],
    load: () => import('./leave/LeaveBalanceList'),
  },
  {
    hr: 'leave-types',
    label: 'Leave Types',
    icon: CalendarHeart,
    rights: ['manage_staff'],
    unscoped: true,
    load: () => import('./leave/LeaveTypeList'),
  },
  {
    hr: 'timesheets',
    label: 'Timesheets',
    words: 'hours',
    icon: Clock,
    rights: ['manage_staff'],
    load: () => import('./hours/TimesheetList'),
  },
  {
    hr: 'holidays',
    label: 'Public Holidays',
    icon: PartyPopper,
    rights: ['manage_staff'],
    unscoped: true,
    load: () => import('./hours/PublicHolidays'),
  },
  {
    hr: 'pay-runs',
    label: 'Pay Runs',
    words: 'payroll wages salary payslips',
    icon: Wallet,
    rights: ['pay_staff'],
    load: () => import('./payroll/PayRunList'),
  },
  {
    hr: 'recurring',
    label: 'Recurring Items',
    words: 'bonus deduction allowance loan',
    icon: Repeat,
    rights: ['pay_staff'],
    unscoped: true,
    load: () => import('./payroll/RecurringItemList'),
  },
  {
    hr: 'statutory',
    label: 'SARS Statutory',
    words: 'tax paye uif emp201 irp5 ui-19',
    icon: Landmark,
    rights: ['pay_staff'],
    companyWide: true,
    load: () => import('./returns/StatutoryReturns'),
  },
  {
    hr: 'ee-reports',
    label: 'EE Reports',
    words: 'employment equity',
    icon: Scale,
    rights: ['pay_staff'],
    load: () => import('./employees/EquityReports'),
  },
  {
    hr: 'analytics',
    label: 'Analytics',
    icon: ChartColumn,
    rights: ['pay_staff'],
    load: () => import('./employees/PayrollAnalytics'),
  },
  {
    hr: 'departments',
    label: 'Departments',
    icon: Building2,
    rights: ['manage_staff'],
    unscoped: true,
    load: () => import('./employees/Departments'),
  },
  {
    hr: 'positions',
    label: 'Positions',
    icon: Briefcase,
    rights: ['manage_staff'],
    unscoped: true,
    load: () => import('./employees/Positions'),
  },
  {
    hr: 'cost-centres',
    label: 'Cost Centres',
    icon: Layers,
    rights: ['manage_staff'],
    unscoped: true,
    load: () => import('./employees/CostCentres'),
  },
]
