import { plainCsv } from '../payroll/eftExport'
import type { PayrollSums } from '../payroll/payrollSums'

const money = (amount: number) => amount.toFixed(2)

/**
 * The certificates of a tax year: one line for each person who was paid. Of nature "A" is who has an ID or a passport, and
 * 4141 is what both sides paid the unemployment fund.
 */
export function buildIrp5Csv(taxYear: number, people: readonly PayrollSums[]): string {
  const header = [
    ...['TaxYear', 'Nature', 'EmployeeNumber', 'IDNumber', 'PassportNumber', 'Surname', 'FirstNames'],
    ...['PeriodStart', 'PeriodEnd', 'PeriodsInYear', 'PeriodsWorked', 'Code3601_Income'],
    ...['Code3605_AnnualPayment', 'Code3699_GrossRemuneration', 'Code4102_PAYE', 'Code4141_UIF'],
    ...['Code4142_SDL', 'Code4150_Reason'],
  ]
  const certificates = people
    .filter(({ payslips }) => payslips > 0)
    .map((person) => [
      taxYear,
      person.id_number || person.passport_number ? 'A' : 'B',
      person.employee_number,
      person.id_number,
      person.passport_number,
      person.last_name,
      person.first_name,
      person.period_start,
      person.period_end,
      person.periods_per_year,
      person.payslips,
      money(person.taxable - person.annual),
      money(person.annual),
      money(person.gross),
      money(person.paye),
      money(person.uif_employee + person.uif_employer),
      money(person.sdl),
      person.paye > 0 ? '' : '02',
    ])
  return plainCsv([header, ...certificates])
}

/** Everybody whom the unemployment fund should know, with his pay of these days. */
export function buildUi19Csv(people: readonly PayrollSums[]): string {
  const header = [
    ...['EmployerUIFRef', 'EmployeeNumber', 'IDNumber', 'Surname', 'FirstNames', 'StartDate', 'EndDate'],
    ...['EmploymentStatus', 'ReasonCode', 'GrossRemuneration', 'HoursPerMonth'],
  ]
  return plainCsv([
    header,
    ...people.map((person) => [
      '',
      person.employee_number,
      person.id_number,
      person.last_name,
      person.first_name,
      person.date_engaged,
      person.date_terminated,
      person.date_terminated ? 'Terminated' : 'Active',
      person.termination_reason,
      money(person.gross),
      '',
    ]),
  ])
}
