/*
 * Reduces the workforce to the figures of pay and service. Only active workers are kept at the
 * start, and each figure is counted from that one list. Nothing is read or stored here, so the
 * same input and the same `now` give the same result.
 */
import { groupBy } from '@/shared/groupBy'
import { monthlySalary, sumOf, type Worker } from './workforce'

/** By the monthly salary, from the first amount up to the second. */
const SALARY_BANDS: [label: string, from: number, to: number][] = [
  ['< R10k', 0, 10_000],
  ['R10k – R20k', 10_000, 20_000],
  ['R20k – R40k', 20_000, 40_000],
  ['R40k – R80k', 40_000, 80_000],
  ['> R80k', 80_000, Number.POSITIVE_INFINITY],
]
/**
 * In years, lower bound included and upper one not. The open start keeps whoever begins in the
 * future, with a negative service, under '<1y'.
 */
const TENURES: [label: string, from: number, to: number][] = [
  ['<1y', Number.NEGATIVE_INFINITY, 1],
  ['1-3y', 1, 3],
  ['3-5y', 3, 5],
  ['5y+', 5, Number.POSITIVE_INFINITY],
]
const YEAR_MS = 365.25 * 24 * 60 * 60 * 1000

export function payrollFigures(
  workforce: readonly Worker[],
  departments: readonly { id: string; name: string }[],
  now = Date.now(),
) {
  const active = workforce.filter(({ status }) => status === 'active')
  const bill = sumOf(active.map(monthlySalary))
  const names = new Map(departments.map(({ id, name }) => [id, name]))
  // NaN fails both comparisons below, so a worker without a start date is in the headcount but in
  // no tenure.
  const serviceOf = ({ start_date }: Worker) =>
    start_date === null ? Number.NaN : (now - Date.parse(start_date)) / YEAR_MS
  // A day of leave costs a year's salary over 365: at 36 500 a month that is 1 200, so ten days
  // left add 12 000.
  return {
    headcount: active.length,
    monthlyBill: bill,
    annualCost: bill * 12,
    leaveDays: sumOf(active.map(({ annual_leave_balance }) => annual_leave_balance ?? 0)),
    leaveLiability: sumOf(
      active.map((each) => ((monthlySalary(each) * 12) / 365) * (each.annual_leave_balance ?? 0)),
    ),
    departments: [...groupBy(active, ({ department_id }) => names.get(department_id ?? '') ?? 'Unassigned')]
      .map(([id, people]) => ({
        id,
        headcount: people.length,
        total: sumOf(people.map(monthlySalary)),
      }))
      .sort((one, other) => other.headcount - one.headcount),
    bands: SALARY_BANDS.map(([id, from, to]) => {
      const salaries = active.map(monthlySalary).filter((salary) => salary >= from && salary < to)
      return { id, headcount: salaries.length, total: sumOf(salaries) }
    }),
    tenures: TENURES.map(([id, from, to]) => ({
      id,
      headcount: active.filter((each) => serviceOf(each) >= from && serviceOf(each) < to).length,
    })),
  }
}
