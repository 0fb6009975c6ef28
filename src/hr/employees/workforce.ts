import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { inScope } from '../inScope'

const PERIODS_A_YEAR: Record<string, number> = { monthly: 12, four_weekly: 13, fortnightly: 26, weekly: 52 }

const readWorkforce = (tenantId: string, branchId: string | null) =>
  readAllPages((from, to) =>
    inScope(
      backendClient
        .from('hr_employees')
        .select(
          `id, status, gender, race, is_disabled, is_foreign_national, occupational_level, basic_salary, pay_frequency,
          annual_leave_balance, department_id, start_date`,
        )
        .eq('tenant_id', tenantId)
        .neq('status', 'terminated'),
      branchId,
    )
      .order('id')
      .range(from, to),
  )

export type Worker = Awaited<ReturnType<typeof readWorkforce>>[number]

/** Everybody who is employed in a store, or with null at head office, as reports count them. */
export const workforceOf = (tenantId: string, branchId: string | null) => ({
  queryKey: ['hr_employees', 'workforce', tenantId, branchId],
  queryFn: () => readWorkforce(tenantId, branchId),
})

/** Salaries are stored for a pay period, which isn't the same for all. */
export const monthlySalary = ({
  basic_salary,
  pay_frequency,
}: Pick<Worker, 'basic_salary' | 'pay_frequency'>): number =>
  ((basic_salary ?? 0) * (PERIODS_A_YEAR[pay_frequency ?? 'monthly'] ?? 12)) / 12

export const sumOf = (amounts: readonly number[]): number => amounts.reduce((sum, amount) => sum + amount, 0)
