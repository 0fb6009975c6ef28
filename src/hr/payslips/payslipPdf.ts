import { jsPDF } from 'jspdf'
import { autoTable, type CellDef } from 'jspdf-autotable'
import { generationTime, REPORT_COLORS } from '@/frame/output/paperLook'
import { paperText } from '@/frame/output/paperText'
import { taxYearText } from '../payroll/taxYear'

export interface PayslipLine {
  line_kind: 'earning' | 'deduction' | 'employer_contribution'
  label: string
  sars_source_code: number | null
  amount: number
}

/** One payslip as it is printed. The backend builds it, for the office, the employee and the mail alike. */
export interface PayslipPdfData {
  company_name: string
  company_address?: string
  company_paye_ref?: string
  company_uif_ref?: string
  payslip_number: string
  pay_date: string
  period_start: string
  period_end: string
  /** The calendar year in which the tax year ends. */
  tax_year: number
  employee_name: string
  employee_number?: string
  id_number?: string
  tax_number?: string
  position?: string
  department?: string
  gross_earnings: number
  paye: number
  uif_employee: number
  other_deductions: number
  net_pay: number
  ytd_gross: number
  ytd_paye: number
  ytd_uif: number
  lines: PayslipLine[]
}

/** In points. */
const MARGIN = 40
const ACCENT = REPORT_COLORS.primary
const NEUTRAL = REPORT_COLORS.muted

const AMOUNT = new Intl.NumberFormat('en-ZA', { minimumFractionDigits: 2, maximumFractionDigits: 2 })
export const formatPayslipAmount = (amount: number | null | undefined): string =>
  paperText(`R ${AMOUNT.format(amount ?? 0)}`)

/** Draws one payslip on A4. */
export function buildPayslipPdf(data: PayslipPdfData): jsPDF {
  const pdf = new jsPDF({ unit: 'pt', format: 'a4' })
  const width = pdf.internal.pageSize.getWidth()
  const right = width - MARGIN
  const write = (text: string, x: number, y: number, size = 9, isBold = false, align?: 'right') =>
    pdf
      .setFont('helvetica', isBold ? 'bold' : 'normal')
      .setFontSize(size)
      .text(paperText(text), x, y, { align })

  write(data.company_name, MARGIN, 40, 16, true)
  if (data.company_address) write(data.company_address.replace(/\s*\n\s*/g, ', '), MARGIN, 54)
  if (data.company_paye_ref) write(`PAYE Ref: ${data.company_paye_ref}`, MARGIN, 66)
  if (data.company_uif_ref) write(`UIF Ref: ${data.company_uif_ref}`, MARGIN, 78)
  write('PAYSLIP', right, 40, 14, true, 'right')
  write(`No: ${data.payslip_number}`, right, 54, 9, false, 'right')
  write(`Pay date: ${data.pay_date}`, right, 66, 9, false, 'right')
  write(`Period: ${data.period_start} – ${data.period_end}`, right, 78, 9, false, 'right')

  pdf.setDrawColor(REPORT_COLORS.line).setLineWidth(0.5).line(MARGIN, 100, right, 100)
  write('Employee', MARGIN, 110, 10, true)
  const known = [
    ['Name', data.employee_name],
    ['Employee #', data.employee_number],
    ['ID Number', data.id_number],
    ['Tax Number', data.tax_number],
    ['Position', data.position],
    ['Department', data.department],
  ].filter(([, value]) => value)
  for (const [at, [label, value]] of known.entries()) write(`${label}: ${value}`, MARGIN, 124 + 12 * at)

  const linesOf = (kind: PayslipLine['line_kind']) =>
    data.lines
      .filter(({ line_kind }) => line_kind === kind)
      .map((line): CellDef[] => [
        { content: paperText(line.label) },
        { content: String(line.sars_source_code ?? '') },
        amountCell(line.amount),
      ])
  /** Gives the height at which the table ends. */
  const table = (
    head: string[],
    body: CellDef[][],
    at: { y: number; left?: number; right?: number; colour: string },
  ) => {
    let end = at.y
    autoTable(pdf, {
      startY: at.y,
      margin: { left: at.left ?? MARGIN, right: at.right ?? MARGIN },
      head: [
        head.map((content, column) => ({
          content,
          styles: { halign: column === head.length - 1 ? ('right' as const) : ('left' as const) },
        })),
      ],
      body,
      theme: 'grid',
      styles: { font: 'helvetica', fontSize: 9, cellPadding: 4, textColor: REPORT_COLORS.text },
      headStyles: { fillColor: at.colour, textColor: '#ffffff' },
      didDrawPage: ({ cursor }) => {
        end = cursor?.y ?? end
      },
    })
    return end
  }

  const top = 110 + 24 + 12 * known.length
  const deductions = data.paye + data.uif_employee + data.other_deductions
  const half = width / 2
  const earned = table(
    ['Earnings', 'Code', 'Amount'],
    [...linesOf('earning'), totalRow('Gross Earnings', data.gross_earnings)],
    { y: top, right: half + 10, colour: ACCENT },
  )
  const deducted = table(
    ['Deductions', 'Code', 'Amount'],
    [...linesOf('deduction'), totalRow('Total Deductions', deductions)],
    { y: top, left: half + 10, colour: ACCENT },
  )

  const band = Math.max(earned, deducted) + 16
  pdf.setFillColor(REPORT_COLORS.totalsFill).rect(MARGIN, band, width - 2 * MARGIN, 30, 'F')
  write('NET PAY', MARGIN + 12, band + 20, 13, true)
  write(formatPayslipAmount(data.net_pay), right - 12, band + 20, 13, true, 'right')

  const contributions = linesOf('employer_contribution')
  let below = band + 44
  if (contributions.length) {
    const head = ['Employer Contributions (not deducted)', 'Code', 'Amount']
    below = table(head, contributions, { y: below, colour: NEUTRAL }) + 12
  }
  const sums: [string, number][] = [
    ['YTD Gross', data.ytd_gross],
    ['YTD PAYE', data.ytd_paye],
    ['YTD UIF', data.ytd_uif],
  ]
  table(
    [`Year-to-Date (${taxYearText(data.tax_year)} tax year)`, 'Amount'],
    sums.map(([label, amount]) => [{ content: label }, amountCell(amount)]),
    { y: below, colour: NEUTRAL },
  )

  const foot = pdf.internal.pageSize.getHeight() - 24
  pdf.setTextColor(REPORT_COLORS.muted)
  write(
    'Generated in accordance with the Basic Conditions of Employment Act §33. This payslip is confidential.',
    MARGIN,
    foot,
    7,
  )
  write(`Generated: ${generationTime()}`, right, foot, 7, false, 'right')
  return pdf
}

const amountCell = (amount: number): CellDef => ({
  content: formatPayslipAmount(amount),
  styles: { halign: 'right' },
})

const totalRow = (label: string, amount: number): CellDef[] => [
  { content: label, colSpan: 2, styles: { fontStyle: 'bold' } },
  { content: formatPayslipAmount(amount), styles: { fontStyle: 'bold', halign: 'right' } },
]

export function downloadPayslipPdf(data: PayslipPdfData): void {
  buildPayslipPdf(data).save(`${data.payslip_number}.pdf`)
}
