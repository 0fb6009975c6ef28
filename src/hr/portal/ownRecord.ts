import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import type { Range } from '../hours/month'

const COLUMNS = `id, tenant_id, branch_id, first_name, last_name, preferred_name, employee_number, id_number,
  passport_number, email, phone_mobile, phone_home, address_line1, address_line2, city, province, postal_code,
  hr_positions (title), hr_departments (name), branches (name)`

async function readOwnRecord(userId: string) {
  const { data: record } = await backendClient
    .from('hr_employees')
    .select(COLUMNS)
    .eq('user_id', userId)
    // Who came back has two, of which one is over.
    .order('is_active', { ascending: false })
    .order('date_engaged', { ascending: false, nullsFirst: false })
    .limit(1)
    .maybeSingle()
    .throwOnError()
  if (!record) return null
  const { count } = await backendClient
    .from('hr_employees')
    .select('id', { count: 'exact', head: true })
    .eq('reports_to_employee_id', record.id)
    .throwOnError()
  return { ...record, leads: (count ?? 0) > 0 }
}

export type OwnRecord = NonNullable<Awaited<ReturnType<typeof readOwnRecord>>>

/** The employee that somebody is, or null for who isn't one. */
export const ownRecordOf = (userId: string) => ({
  queryKey: ['hr_employees', 'own', userId],
  queryFn: () => readOwnRecord(userId),
})

async function readOwnPayslips(employeeId: string) {
  const { data } = await backendClient
    .from('hr_payslips')
    .select('id, payslip_number, period_start, period_end, pay_date, gross_earnings, net_pay')
    .eq('employee_id', employeeId)
    .order('pay_date', { ascending: false })
    .order('period_end', { ascending: false })
    .throwOnError()
  return data
}

export type OwnPayslip = Awaited<ReturnType<typeof readOwnPayslips>>[number]

export const ownPayslipsOf = (employeeId: string) => ({
  queryKey: ['hr_payslips', 'own', employeeId],
  queryFn: () => readOwnPayslips(employeeId),
})

const readOwnHours = (employeeId: string, { from, to }: Range) =>
  readAllPages((first, last) =>
    backendClient
      .from('hr_timesheets')
      .select(
        'id, work_date, worked_hours, overtime_hours, sunday_hours, public_holiday_hours, source, status',
      )
      .eq('employee_id', employeeId)
      .gte('work_date', from)
      .lte('work_date', to)
      .order('work_date', { ascending: false })
      .order('id')
      .range(first, last),
  )

export type OwnHours = Awaited<ReturnType<typeof readOwnHours>>[number]

/** From one day to another, both included. */
export const ownHoursOf = (employeeId: string, range: Range) => ({
  queryKey: ['hr_timesheets', 'own', employeeId, range.from, range.to],
  queryFn: () => readOwnHours(employeeId, range),
})

/** The account that the salary goes to, masked. */
export const ownAccountOf = (employeeId: string) => ({
  queryKey: ['hr_banking_details', 'own', employeeId],
  async queryFn() {
    const { data } = await backendClient
      .from('hr_banking_details')
      .select('bank_name, account_holder, account_number_masked')
      .eq('employee_id', employeeId)
      .is('effective_to', null)
      .maybeSingle()
      .throwOnError()
    return data
  },
})
