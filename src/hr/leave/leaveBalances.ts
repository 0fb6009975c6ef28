import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { sastDateString } from '@/shared/tradingDay'
import { ofEmployeesInScope } from '../inScope'

/** Of people who are still employed, in all cycles. */
export const leaveBalancesOf = (tenantId: string, branchId: string | null) => ({
  queryKey: ['hr_leave_balances', tenantId, branchId],
  queryFn: () =>
    readAllPages((from, to) =>
      ofEmployeesInScope(
        backendClient
          .from('hr_leave_balances')
          .select('*, employee:hr_employees!inner(first_name, last_name), type:hr_leave_types(name)')
          .eq('tenant_id', tenantId)
          .eq('employee.is_active', true),
        branchId,
      )
        .order('created_at', { ascending: false })
        .order('id')
        .range(from, to),
    ),
})
export type LeaveBalance = Awaited<ReturnType<ReturnType<typeof leaveBalancesOf>['queryFn']>>[number]

/** What somebody can take now. A finished cycle has handed its rest on, or the rest has lapsed. */
export const ownBalancesOf = (employeeId: string) => ({
  queryKey: ['hr_leave_balances', 'own', employeeId],
  queryFn: async () => {
    const { data } = await backendClient
      .from('hr_leave_balances')
      .select('id, balance_days, cycle_end_date, type:hr_leave_types(name)')
      .eq('employee_id', employeeId)
      .gte('cycle_end_date', sastDateString())
      .throwOnError()
    return [...data].sort((one, other) => (one.type?.name ?? '').localeCompare(other.type?.name ?? ''))
  },
})
