/*
 * Turns the payments of a run into a CSV file with the columns of the chosen bank, and downloads
 * it. The layout picks a list of columns, each a heading with a function that reads its cell, and
 * the heading line and all payment lines come from that one list. Making the text is kept apart
 * from downloading it, so the text can be had without a browser.
 */
import type { FunctionReply } from '@/core/serverFunctions'
import { type CsvCell, toCsv } from '@/shared/csv'
import { downloadCsv } from '@/shared/files'

/**
 * A new name needs its columns in LAYOUTS, which the type check demands, and an entry in
 * EFT_LAYOUTS to be offered, which it does not.
 */
export type EftLayout = 'generic' | 'absa' | 'fnb' | 'nedbank' | 'standard_bank'

type BankPayment = FunctionReply<'payroll-bank-file'>['rows'][number]

/** One payment as a bank imports it. */
export type EftPaymentRow = Omit<BankPayment, 'reference'> & { reference?: string }

/**
 * Heading and cell stand together, so a column cannot be moved or dropped in one line and not in
 * the other.
 */
type Column = [header: string, value: (row: EftPaymentRow) => string | number | null]

/**
 * Text and not a number, to keep both decimals: 9000 becomes 9000.00.
 */
const amount = (row: EftPaymentRow) => row.amount.toFixed(2)
/**
 * An empty reference falls back to the employee number too, not just a missing one.
 */
const reference = (row: EftPaymentRow) => row.reference || row.employee_number

/**
 * The order within a list is the order in the file.
 */
const LAYOUTS: Record<EftLayout, Column[]> = {
  generic: [
    ['EmployeeNumber', (row) => row.employee_number],
    ['EmployeeName', (row) => row.employee_name],
    ['BankName', (row) => row.bank_name],
    ['BranchCode', (row) => row.branch_code],
    ['AccountNumber', (row) => row.account_number],
    ['AccountType', (row) => row.account_type],
    ['Amount', amount],
    ['Reference', reference],
  ],
  absa: [
    ['AccountNumber', (row) => row.account_number],
    ['BranchCode', (row) => row.branch_code],
    ['AccountType', (row) => row.account_type],
    ['Amount', amount],
    ['Reference', reference],
    ['Beneficiary', (row) => row.employee_name],
  ],
  fnb: [
    ['AccountNumber', (row) => row.account_number],
    ['BranchCode', (row) => row.branch_code],
    ['Amount', amount],
    ['Reference', reference],
    ['BeneficiaryName', (row) => row.employee_name],
  ],
  nedbank: [
    ['BeneficiaryName', (row) => row.employee_name],
    ['AccountNumber', (row) => row.account_number],
    ['BranchCode', (row) => row.branch_code],
    ['AccountType', (row) => row.account_type],
    ['Amount', amount],
    ['TheirReference', reference],
    ['OurReference', (row) => row.employee_number],
  ],
  standard_bank: [
    ['AccNo', (row) => row.account_number],
    ['BranchCode', (row) => row.branch_code],
    ['AccType', (row) => row.account_type],
    ['Amount', amount],
    ['BeneficiaryRef', reference],
    ['StatementRef', (row) => row.employee_number],
    ['BeneficiaryName', (row) => row.employee_name],
  ],
}

/** Read by machines: no mark at the start, and lines end as their samples do. */
export const plainCsv = (rows: readonly (readonly CsvCell[])[]): string =>
  toCsv(rows, { byteOrderMark: false, lineEnd: '\n' })

export function generateEftCsv(rows: readonly EftPaymentRow[], layout: string = 'generic'): string {
  // Only own keys count, so a word such as toString does not find something inherited. An unknown
  // layout gets the generic columns.
  const columns = Object.hasOwn(LAYOUTS, layout) ? LAYOUTS[layout as EftLayout] : LAYOUTS.generic
  return plainCsv([
    columns.map(([header]) => header),
    ...rows.map((row) => columns.map(([, value]) => value(row))),
  ])
}

export const downloadEftCsv = (rows: readonly EftPaymentRow[], layout: string, fileName: string): void =>
  downloadCsv(fileName, generateEftCsv(rows, layout))
