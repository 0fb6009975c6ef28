import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { callServerFunction } from '@/core/serverFunctions'
import { failureText } from '@/shared/failures/failures'

const readPayslips = (payRunId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('hr_payslips')
      .select(
        'id, employee_id, payslip_number, gross_earnings, paye, uif_employee, other_deductions, net_pay, employee:hr_employees (first_name, last_name)',
      )
      .eq('pay_run_id', payRunId)
      .neq('status', 'cancelled')
      .order('payslip_number')
      .order('id')
      .range(from, to),
  )
export type PayslipRow = Awaited<ReturnType<typeof readPayslips>>[number]

export const payslipsOf = (payRunId: string) => ({
  queryKey: ['hr_payslips', payRunId],
  queryFn: () => readPayslips(payRunId),
})

export const payeeName = ({ employee }: PayslipRow): string =>
  [employee?.first_name, employee?.last_name].filter(Boolean).join(' ')

/** The server takes no more in one request. */
const PORTION = 25

export interface Mailed {
  sent: number
  /** The address, where there was one payslip. */
  recipient?: string
  failed: { id: string; reason: string }[]
}

/** Mails payslips to the people whom they pay. A portion that fails stops no other. */
export async function mailPayslips(
  ids: readonly string[],
  onProgress?: (done: number) => void,
): Promise<Mailed> {
  const mailed: Mailed = { sent: 0, failed: [] }
  for (let start = 0; start < ids.length; start += PORTION) {
    const payslip_ids = ids.slice(start, start + PORTION)
    try {
      const { results } = await callServerFunction('payroll-send-payslip', { payslip_ids })
      for (const { payslip_id, ok, recipient, error } of results) {
        if (!ok) mailed.failed.push({ id: payslip_id, reason: error ?? 'Send failed' })
        else {
          mailed.sent++
          mailed.recipient = recipient
        }
      }
    } catch (error) {
      const reason = failureText(error) || 'Send failed'
      mailed.failed.push(...payslip_ids.map((id) => ({ id, reason })))
    }
    onProgress?.(Math.min(start + PORTION, ids.length))
  }
  return mailed
}
