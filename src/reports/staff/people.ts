/*
 * Describes two reports about staff, one on time worked and one on sales, each with one row for a
 * person. Sums per person come with the rows, while averages are worked out here from two of those
 * sums. Both reports use the person's id as the row key, with an empty key for a row that has
 * none.
 */
import { day } from '@/shared/officeText'
import { amount, number, perUnit, quotient, sumOf, withWidths } from '../report/columns'
import type { Report } from '../report/report'

/** How often and how long somebody was at work. */
interface Attendance {
  id: string | null
  staff: string
  shifts: number
  hours: number
  first_day: string
  last_day: string
}

/**
 * Gives text with two decimals. Where a number is needed, the callers turn it back with `Number`.
 */
const hours = (figure: number) => figure.toFixed(2)

export const ATTENDANCE: Report<Attendance> = {
  id: 'attendance-hours',
  title: 'Attendance & hours worked',
  period: 'last-30',
  fileName: 'attendance_hours',
  // Two people may have the same name.
  rowKey: (row) => row.id ?? '',
  // The last day of two months is no sum.
  isWhole: true,
  columns: withWidths({ shifts: 90, hours: 135, avg_hours: 135, first_in: 120, last_out: 120 }, [
    { key: 'staff', label: 'Staff', accessor: (row) => row.staff },
    number('shifts', 'Shifts'),
    {
      ...number<Attendance>('hours', 'Total Hours', 'Sum of clocked hours across every shift in the period.'),
      render: (row) => hours(row.hours),
    },
    {
      key: 'avg_hours',
      label: 'Avg / Shift',
      tooltip: 'Total Hours ÷ Shifts.',
      numeric: true,
      // Rounded to the same two decimals that the cell shows, yet still a number: 25 hours in 3
      // shifts give 8.33 here and "8.33" in the cell.
      accessor: (row) => Number(hours(quotient(row.hours, row.shifts))),
      render: (row) => hours(quotient(row.hours, row.shifts)),
      // Divides the sums and doesn't average the averages, so that long and short rosters weigh
      // what they should. One person with 10 hours in 1 shift and another with 20 in 4 make 30 ÷ 5
      // = 6, where the mean of 10 and 5 would be 7.5.
      total: (rows) => Number(hours(quotient(sumOf(rows, 'hours'), sumOf(rows, 'shifts')))),
    },
    {
      key: 'first_in',
      label: 'First Shift',
      accessor: (row) => row.first_day,
      render: (row) => day(row.first_day),
    },
    {
      key: 'last_out',
      label: 'Last Shift',
      accessor: (row) => row.last_day,
      render: (row) => day(row.last_day),
    },
  ]),
}

/** What somebody has sold: the waiter of a sale, or else whoever stood at the till. */
interface Performance {
  id: string | null
  staff: string
  email: string
  orders: number
  units: number
  revenue: number
  discount: number
  tips: number
}

export const STAFF_PERFORMANCE: Report<Performance> = {
  id: 'staff-performance',
  title: 'Staff performance',
  period: 'last-30',
  fileName: 'staff_performance',
  // All rows without an id would share the empty key, so the keys stay distinct with at most one
  // such row.
  rowKey: (row) => row.id ?? '',
  sort: (a, b) => b.revenue - a.revenue,
  columns: withWidths({ orders: 95, units: 90, revenue: 125, discount: 130, tips: 110, avg_ticket: 140 }, [
    { key: 'staff', label: 'Staff', accessor: (row) => row.staff },
    { key: 'email', label: 'Email', accessor: (row) => row.email },
    number('orders', 'Orders'),
    number('units', 'Units'),
    amount('revenue', 'Revenue'),
    amount('discount', 'Discount', 'Total discount value this staff member applied to sales.'),
    amount('tips', 'Tips'),
    perUnit(
      { key: 'avg_ticket', label: 'Avg Ticket', tooltip: 'Revenue ÷ Orders for this staff member.' },
      'revenue',
      'orders',
    ),
  ]),
}
