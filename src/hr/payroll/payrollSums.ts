import { backendClient } from '@/core/backendClient'

/** What somebody was paid by the payslips whose period ends in a range of days. Whoever wasn't has no `payslips`. */
export interface PayrollSums {
  employee_id: string
  branch_id: string | null
  employee_number: string
  first_name: string
  last_name: string
  id_number: string | null
  passport_number: string | null
  date_of_birth: string | null
  date_engaged: string | null
  date_terminated: string | null
  termination_reason: string | null
  eti_first_employed_date: string | null
  /** For one of the periods that `pay_frequency` names. */
  basic_salary: number | null
  pay_frequency: string | null
  payslips: number
  period_start: string | null
  period_end: string | null
  periods_per_year: number | null
  gross: number
  taxable: number
  /** Of the taxable pay, what comes once a year. */
  annual: number
  paye: number
  uif_employee: number
  uif_employer: number
  sdl: number
  /** Null for whoever has a salary. */
  hours: number | null
}

export async function readPayrollSums(tenantId: string, from: string, to: string): Promise<PayrollSums[]> {
  const { data } = await backendClient
    .rpc('payroll_sums', { _tenant_id: tenantId, _from: from, _to: to })
    .throwOnError()
  return data as unknown as PayrollSums[]
}
