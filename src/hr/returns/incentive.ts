import { roundCents } from '@/shared/money'
import { countWorkingDays } from '../leave/workingDays'
import type { PayrollSums } from '../payroll/payrollSums'

export const ETI_HIRE_CUTOFF = '2013-10-01'
export const ETI_MIN_WAGE = 2000
const HIGHEST_PAY = 7500
const FULL_MONTH_HOURS = 160

export type EtiReason =
  | 'DOMESTIC_OR_CONNECTED'
  | 'INVALID_ID_TYPE'
  | 'AGE_OUT_OF_RANGE'
  | 'HIRED_BEFORE_CUTOFF'
  | 'REMUN_OVER_7500'
  | 'BELOW_MIN_WAGE'
  | 'QUALIFIES'
  | 'ZERO_ETI'
  | 'OUT_OF_ETI_PERIOD'

export interface EtiResult {
  qualifies: boolean
  amount: number
  reasonCode: EtiReason
}

interface EtiInput {
  monthlyRemuneration: number
  yearOfEmployment: number
  ageYears: number
  employedOnOrAfter: string
  hoursWorked?: number
  isDomesticOrConnected?: boolean
  isSouthAfricanIdOrAsylum?: boolean
}

function refusal(input: EtiInput, fullMonth: number): EtiReason | null {
  if (input.isDomesticOrConnected === true) return 'DOMESTIC_OR_CONNECTED'
  if (input.isSouthAfricanIdOrAsylum === false) return 'INVALID_ID_TYPE'
  if (input.ageYears < 18 || input.ageYears > 29) return 'AGE_OUT_OF_RANGE'
  if (input.employedOnOrAfter < ETI_HIRE_CUTOFF) return 'HIRED_BEFORE_CUTOFF'
  if (input.monthlyRemuneration > HIGHEST_PAY) return 'REMUN_OVER_7500'
  if (fullMonth < ETI_MIN_WAGE) return 'BELOW_MIN_WAGE'
  return null
}

/**
 * What the state leaves an employer of his PAYE for somebody young, for one month. Below 160 hours the pay is raised to a full
 * month's, and the incentive lowered in the same ratio.
 */
export function evaluateEti(input: EtiInput): EtiResult {
  const { hoursWorked = FULL_MONTH_HOURS, monthlyRemuneration } = input
  const share = Math.min(hoursWorked / FULL_MONTH_HOURS, 1)
  const fullMonth = share > 0 ? monthlyRemuneration / share : 0
  const reasonCode = refusal(input, fullMonth)
  if (reasonCode) return { qualifies: false, amount: 0, reasonCode }
  const inFirstYear = fullMonth < 2500 ? 0.6 * fullMonth : 1500 - 0.75 * Math.max(fullMonth - 5500, 0)
  const amount = roundCents(Math.max(inFirstYear, 0) * share * (input.yearOfEmployment === 1 ? 1 : 0.5))
  return { qualifies: amount > 0, amount, reasonCode: amount > 0 ? 'QUALIFIES' : 'ZERO_ETI' }
}

export function monthsBetween(from: string, to: string): number {
  const [fromYear, fromMonth] = from.split('-').map(Number) as [number, number]
  const [toYear, toMonth] = to.split('-').map(Number) as [number, number]
  return (toYear - fromYear) * 12 + toMonth - fromMonth
}

/** Null before the first month and after the 24th. */
export function etiEmploymentYear(firstEmployed: string, reference: string): 1 | 2 | null {
  const months = monthsBetween(firstEmployed, reference)
  if (months < 0 || months >= 24) return null
  return months < 12 ? 1 : 2
}

const PERIODS: Record<string, number> = { monthly: 12, weekly: 52, fortnightly: 26, four_weekly: 13 }

/** Without a payslip, what a month's pay would be; nobody who has left earns an incentive. */
function remunerationOf(person: PayrollSums): number {
  if (person.payslips) return person.gross
  if (person.date_terminated) return 0
  return roundCents(((person.basic_salary ?? 0) * (PERIODS[person.pay_frequency ?? 'monthly'] ?? 12)) / 12)
}

const HOURS_A_DAY = 8

/** Who has a salary clocks no hours: they follow from the days of the month on which the person was employed. */
function hoursOf(person: PayrollSums, lastDay: string): number | undefined {
  if (person.hours !== null) return person.hours
  const [first, last] = [`${lastDay.slice(0, 7)}-01`, lastDay]
  const from = [person.date_engaged ?? first, first].sort()[1]!
  const to = [person.date_terminated ?? last, last].sort()[0]!
  return from === first && to === last ? undefined : countWorkingDays(from, to) * HOURS_A_DAY
}

const ageOn = (birth: string, day: string) =>
  Number(day.slice(0, 4)) - Number(birth.slice(0, 4)) - (day.slice(5) < birth.slice(5) ? 1 : 0)

export interface EtiRow extends EtiResult {
  person: PayrollSums
  remuneration: number
  year: 1 | 2 | null
}

/** Everybody's incentive for the month that ends on this day. */
export function assessMonth(people: readonly PayrollSums[], lastDay: string): EtiRow[] {
  return people.map((person) => {
    const remuneration = remunerationOf(person)
    const firstEmployed = person.eti_first_employed_date ?? person.date_engaged
    const year = firstEmployed ? etiEmploymentYear(firstEmployed, lastDay) : null
    if (!firstEmployed || !year) {
      return {
        person,
        remuneration,
        year: null,
        qualifies: false,
        amount: 0,
        reasonCode: 'OUT_OF_ETI_PERIOD',
      }
    }
    const result = evaluateEti({
      monthlyRemuneration: remuneration,
      yearOfEmployment: year,
      ageYears: person.date_of_birth ? ageOn(person.date_of_birth, lastDay) : 0,
      employedOnOrAfter: firstEmployed,
      hoursWorked: hoursOf(person, lastDay),
      isSouthAfricanIdOrAsylum: Boolean(person.id_number) || !person.passport_number,
    })
    return { person, remuneration, year, ...result }
  })
}
