import { backendClient } from '@/core/backendClient'
import { downloadPayslipPdf, type PayslipPdfData } from './payslipPdf'

/** Saves somebody's payslip as a PDF. It fails with a text for the user, such as "Payslip not found". */
export async function downloadPayslip(id: string): Promise<void> {
  const { data } = await backendClient.rpc('payslip_record', { _payslip_id: id }).throwOnError()
  downloadPayslipPdf(data as unknown as PayslipPdfData)
}
