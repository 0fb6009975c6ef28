import { backendClient } from '@/core/backendClient'
import { updateExpected } from '@/core/writes'
import { readPayrollSums } from '../payroll/payrollSums'
import type { EtiRow } from './incentive'
import { firstDayOf, lastDayOf } from './months'

/** What the company declares for a month. */
export interface Emp201 {
  paye_total: number
  uif_employee_total: number
  uif_employer_total: number
  sdl_total: number
  /** The incentive that came from the months before, and that of this month. */
  eti_brought_in: number
  eti_of_month: number
  /** What of it lowers PAYE now, and what is left for the next month. */
  eti_total: number
  eti_left: number
  total_payable: number
}

export const emp201Of = (tenantId: string, month: string) => ({
  queryKey: ['emp201', tenantId, month],
  async queryFn() {
    const { data } = await backendClient
      .rpc('emp201', { _tenant_id: tenantId, _month: firstDayOf(month) })
      .throwOnError()
    return data as unknown as Emp201
  },
})

/** Answers with what was saved: somebody may have paid more since the month was shown. */
export async function saveEmp201(tenantId: string, month: string): Promise<Emp201> {
  const { data } = await backendClient
    .rpc('save_emp201', { _tenant_id: tenantId, _month: firstDayOf(month) })
    .throwOnError()
  return data as unknown as Emp201
}

const HISTORY_LENGTH = 100

async function readFilings(tenantId: string) {
  const { data } = await backendClient
    .from('hr_statutory_filings')
    .select(
      `id, filing_type, period_start, period_end, paye_total, uif_employee_total, uif_employer_total, sdl_total,
      eti_total, total_payable, status`,
    )
    .eq('tenant_id', tenantId)
    .order('period_end', { ascending: false })
    .limit(HISTORY_LENGTH)
    .throwOnError()
  return data
}

export type Filing = Awaited<ReturnType<typeof readFilings>>[number]

/** The latest first. */
export const filingsOf = (tenantId: string) => ({
  queryKey: ['hr_statutory_filings', tenantId],
  queryFn: () => readFilings(tenantId),
})

export const isSubmitted = ({ status }: Pick<Filing, 'status'>) => status === 'submitted'

/** A declaration that was handed in stays as it is; to be corrected it is opened again. */
export const turnFiling = (filing: Filing) =>
  updateExpected(
    'hr_statutory_filings',
    filing.id,
    { status: filing.status },
    { status: isSubmitted(filing) ? 'draft' : 'submitted' },
  )

export const monthSumsOf = (tenantId: string, month: string) => ({
  queryKey: ['hr_payslips', 'sums', tenantId, month],
  queryFn: () => readPayrollSums(tenantId, firstDayOf(month), lastDayOf(month)),
})

export async function saveIncentives(tenantId: string, month: string, rows: readonly EtiRow[]) {
  await backendClient
    .from('hr_eti_calculations')
    .upsert(
      rows.map(({ person, remuneration, qualifies, year, amount, reasonCode }) => ({
        tenant_id: tenantId,
        branch_id: person.branch_id,
        employee_id: person.employee_id,
        period_start: firstDayOf(month),
        period_end: lastDayOf(month),
        monthly_remuneration: remuneration,
        qualifies,
        year_of_employment: year ?? 1,
        eti_amount: amount,
        reason_code: reasonCode,
      })),
      { onConflict: 'tenant_id,employee_id,period_start,period_end' },
    )
    .throwOnError()
  return rows.length
}
