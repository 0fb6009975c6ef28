import { useQuery } from '@tanstack/react-query'
import { day } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { employeeName } from '../employees/employees'
import type { HrProps } from '../hrSections'
import { type LeaveBalance, leaveBalancesOf } from './leaveBalances'

const days = (
  key: 'opening_balance_days' | 'accrued_days' | 'taken_days' | 'adjusted_days' | 'balance_days',
  header: string,
  width = 90,
): DataColumn<LeaveBalance> => ({
  key,
  header,
  width,
  numeric: true,
  hideOnPhone: key === 'balance_days' ? undefined : 'entirely',
  cell: (row) => (row[key] ?? 0).toFixed(2),
})

const COLUMNS: DataColumn<LeaveBalance>[] = [
  {
    key: 'employee',
    header: 'Employee',
    value: ({ employee }) => employeeName(employee),
    searchable: true,
  },
  {
    key: 'type',
    header: 'Leave Type',
    value: ({ type }) => type?.name ?? '—',
    searchable: true,
    hideOnPhone: true,
  },
  {
    key: 'cycle_start_date',
    header: 'Cycle',
    width: 235,
    hideOnPhone: true,
    cell: (row) => `${day(row.cycle_start_date)} → ${day(row.cycle_end_date)}`,
  },
  days('opening_balance_days', 'Opening'),
  days('accrued_days', 'Accrued'),
  days('taken_days', 'Taken'),
  days('adjusted_days', 'Adjustments', 120),
  days('balance_days', 'Balance'),
]

export default function LeaveBalanceList({ tenantId, branchId }: HrProps) {
  const { data, error, refetch } = useQuery(leaveBalancesOf(tenantId, branchId))
  return (
    <DataTable
      label="Leave Balances"
      note="Live balances per employee per leave-type cycle."
      fill
      rows={data}
      error={error}
      onRetry={refetch}
      columns={COLUMNS}
      defaultSort={{ key: 'employee', direction: 'asc' }}
      searchPlaceholder="Search by name or type..."
      empty={{ title: 'No balances yet', description: 'Run accrual from Leave Requests.' }}
    />
  )
}
