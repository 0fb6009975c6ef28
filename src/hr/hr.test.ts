import { expect, it } from 'vitest'
import { firstDayOfMonth, lastDayOfMonth } from './hours/month'
import { countWorkingDays } from './leave/workingDays'
import { generateEftCsv } from './payroll/eftExport'
import type { PayrollSums } from './payroll/payrollSums'
import { taxYearOf } from './payroll/taxYear'
import { assessMonth, etiEmploymentYear, evaluateEti } from './returns/incentive'
import { monthChoices } from './returns/months'
import { buildIrp5Csv, buildUi19Csv } from './returns/returnFiles'

const waiter: PayrollSums = {
  employee_id: '1',
  branch_id: null,
  employee_number: 'E7',
  first_name: 'Sipho',
  last_name: 'Ndlovu',
  id_number: '0303149005082',
  passport_number: null,
  date_of_birth: '2003-03-14',
  date_engaged: '2026-06-01',
  date_terminated: null,
  termination_reason: null,
  eti_first_employed_date: null,
  basic_salary: null,
  pay_frequency: 'weekly',
  payslips: 4,
  period_start: '2026-12-28',
  period_end: '2027-01-24',
  periods_per_year: 52,
  gross: 6000,
  taxable: 6000,
  annual: 0,
  paye: 0,
  uif_employee: 60,
  uif_employer: 60,
  sdl: 60,
  hours: 160,
}

it('writes the payments as each bank reads them', () => {
  const payment = {
    employee_number: 'E7',
    employee_name: 'Ndlovu, "Sipho"',
    bank_name: 'fnb',
    branch_code: '250655',
    account_number: '0062',
    account_type: 'cheque',
    amount: 1234.5,
  }
  const name = '"Ndlovu, ""Sipho"""'
  const cases = [
    ['absa', `0062,250655,cheque,1234.50,E7,${name}`],
    ['fnb', `0062,250655,1234.50,E7,${name}`],
    ['nedbank', `${name},0062,250655,cheque,1234.50,E7,E7`],
    ['standard_bank', `0062,250655,cheque,1234.50,E7,E7,${name}`],
    ['capitec', `E7,${name},fnb,250655,0062,cheque,1234.50,E7`],
  ]
  for (const [layout, line] of cases) expect(generateEftCsv([payment], layout).split('\n')[1]).toBe(line)
  expect(generateEftCsv([], 'fnb')).toBe('AccountNumber,BranchCode,Amount,Reference,BeneficiaryName')
})

it('works out the incentive by pay, hours and year', () => {
  const cases: [pay: number, year: number, hours: number, amount: number, reason: string][] = [
    [2000, 1, 160, 1200, 'QUALIFIES'],
    [2500, 1, 160, 1500, 'QUALIFIES'],
    [6000, 1, 160, 1125, 'QUALIFIES'],
    [7500, 1, 160, 0, 'ZERO_ETI'],
    [7500.01, 1, 160, 0, 'REMUN_OVER_7500'],
    [1999.99, 1, 160, 0, 'BELOW_MIN_WAGE'],
    [2000, 2, 160, 600, 'QUALIFIES'],
    [5500, 2, 160, 750, 'QUALIFIES'],
    [6500, 2, 160, 375, 'QUALIFIES'],
    [2000, 1, 80, 750, 'QUALIFIES'],
    [6000, 1, 80, 0, 'ZERO_ETI'],
  ]
  for (const [monthlyRemuneration, yearOfEmployment, hoursWorked, amount, reasonCode] of cases) {
    const person = { ageYears: 20, employedOnOrAfter: '2026-01-01' }
    expect(evaluateEti({ monthlyRemuneration, yearOfEmployment, hoursWorked, ...person })).toEqual({
      qualifies: amount > 0,
      amount,
      reasonCode,
    })
  }
  const years = ['2025-02-28', '2025-03-31', '2026-02-28', '2026-03-31', '2027-03-31']
  expect(years.map((day) => etiEmploymentYear('2025-03-31', day))).toEqual([null, 1, 1, 2, null])
})

it('assesses people by what they are and were paid', () => {
  const noSlip = { payslips: 0, gross: 0, basic_salary: 1000, hours: null }
  const cases: [Partial<PayrollSums>, number, string][] = [
    [{}, 1125, 'QUALIFIES'],
    [{ id_number: null, passport_number: 'A1' }, 0, 'INVALID_ID_TYPE'],
    [{ date_of_birth: '1997-01-31' }, 0, 'AGE_OUT_OF_RANGE'],
    [{ date_of_birth: '1997-02-01' }, 1125, 'QUALIFIES'],
    [{ date_engaged: null }, 0, 'OUT_OF_ETI_PERIOD'],
    // 10 of the month's 21 working days, on a salary of R6 000.
    [{ hours: null, gross: 2857.14, date_engaged: '2027-01-18' }, 669.65, 'QUALIFIES'],
    // R1 000 a week is R4 333.33 a month.
    [noSlip, 1500, 'QUALIFIES'],
    [{ ...noSlip, date_terminated: '2026-12-31' }, 0, 'BELOW_MIN_WAGE'],
  ]
  for (const [columns, amount, reasonCode] of cases)
    expect(assessMonth([{ ...waiter, ...columns }], '2027-01-31')[0]).toMatchObject({ amount, reasonCode })
})

it('lists for the tax authority who was paid, and for the unemployment fund who is employed', () => {
  const people = [
    waiter,
    { ...waiter, payslips: 0, gross: 0, date_terminated: '2026-11-30', termination_reason: '3' },
  ]
  expect(buildIrp5Csv(2027, people).split('\n').slice(1)).toEqual([
    '2027,A,E7,0303149005082,,Ndlovu,Sipho,2026-12-28,2027-01-24,52,4,6000.00,0.00,6000.00,0.00,120.00,60.00,02',
  ])
  expect(buildUi19Csv(people).split('\n').slice(1)).toEqual([
    ',E7,0303149005082,Ndlovu,Sipho,2026-06-01,,Active,,6000.00,',
    ',E7,0303149005082,Ndlovu,Sipho,2026-06-01,2026-11-30,Terminated,3,0.00,',
  ])
})

it('counts Mondays to Fridays', () => {
  const cases = [
    ['2027-01-09', '2027-01-10', 0],
    ['2027-01-08', '2027-01-11', 2],
    ['2027-01-11', '2027-01-08', 0],
    ['', '2027-01-08', 0],
  ] as const
  for (const [start, end, days] of cases) expect(countWorkingDays(start, end)).toBe(days)
})

it('knows where a month ends', () => {
  for (const end of ['2026-12-31', '2027-02-28', '2028-02-29', '2027-04-30']) {
    expect([firstDayOfMonth(end), lastDayOfMonth(`${end.slice(0, 7)}-01`), lastDayOfMonth(end)]).toEqual([
      `${end.slice(0, 7)}-01`,
      end,
      end,
    ])
  }
})

it('knows tax years, and the months to declare', () => {
  expect(['2026-02-28', '2026-03-01', '2026-12-31'].map(taxYearOf)).toEqual([2026, 2027, 2027])
  expect(
    monthChoices('2027-01-31')
      .slice(0, 3)
      .map(({ value }) => value),
  ).toEqual(['2027-01', '2026-12', '2026-11'])
})
