/*
 * Counts the workforce for the equity returns, once by race and gender and once by income, and
 * writes either as CSV. Both begin with the fixed list of levels, so each level has its row even
 * when nobody is in it. The CSV functions call the counting ones and add a header, whose columns
 * have to stay in the order of the counted values. Whom to count is up to the caller, as nobody is
 * filtered out by status here.
 */
import { type CsvCell, toCsv } from '@/shared/csv'
import { monthlySalary, sumOf, type Worker } from './workforce'

/** As the returns call them. */
const LEVELS = [
  'top_management',
  'senior_management',
  'professional',
  'skilled_technical',
  'semi_skilled',
  'unskilled',
] as const
/**
 * The order sets both the cells of a profile and the columns of its CSV.
 */
export const RACE_GROUPS = ['african', 'coloured', 'indian', 'white', 'other'] as const
const GENDERS = ['male', 'female', 'other'] as const

/**
 * Whoever has no level counts as unskilled. A level has to come under the names in LEVELS, or the
 * worker is in no row.
 */
const ofLevel = (workers: readonly Worker[], level: string) =>
  workers.filter(({ occupational_level }) => (occupational_level || 'unskilled') === level)

/** How many people of each race, gender and level there are. */
export const workforceProfile = (workers: readonly Worker[]) =>
  LEVELS.map((level) => {
    // A missing race or gender counts as 'other', so these people are in a cell too and not just
    // in the total.
    const people = ofLevel(workers, level)
    return {
      id: level,
      total: people.length,
      disabled: people.filter(({ is_disabled }) => is_disabled).length,
      foreign: people.filter(({ is_foreign_national }) => is_foreign_national).length,
      /** By race, and within each by gender. */
      cells: RACE_GROUPS.map((race) =>
        GENDERS.map(
          (gender) =>
            people.filter((each) => (each.race || 'other') === race && (each.gender || 'other') === gender)
              .length,
        ),
      ),
    }
  })

/** What people of each level earn. Who has no salary is counted, and lowers no average. */
export const incomeDifferential = (workers: readonly Worker[]) =>
  LEVELS.map((level) => {
    const people = ofLevel(workers, level)
    // With salaries of 10 000, 20 000 and 0 the headcount is 3, the annual total 360 000 and the
    // average 15 000. Where nobody has a salary the figures are 0, as Math.min of nothing would
    // give Infinity.
    const salaries = people.map(monthlySalary).filter((salary) => salary > 0)
    const sum = sumOf(salaries)
    return {
      id: level,
      headcount: people.length,
      total_annual: sum * 12,
      avg_monthly: salaries.length ? sum / salaries.length : 0,
      min_monthly: salaries.length ? Math.min(...salaries) : 0,
      max_monthly: salaries.length ? Math.max(...salaries) : 0,
    }
  })

/** Whoever takes the file over expects this form, and not that of the other lists. */
const equityCsv = (rows: readonly (readonly CsvCell[])[]) =>
  toCsv(rows, { byteOrderMark: false, lineEnd: '\n' })

/**
 * Header and cells both go through the races first and the genders within each: AFRICAN M, AFRICAN
 * F, AFRICAN O, then COLOURED M.
 */
export const profileCsv = (workers: readonly Worker[]): string =>
  equityCsv([
    [
      'Occupational Level',
      'Headcount',
      'Disabled',
      'Foreign Nationals',
      ...RACE_GROUPS.flatMap((race) =>
        GENDERS.map((gender) => `${race.toUpperCase()} ${gender[0]!.toUpperCase()}`),
      ),
    ],
    ...workforceProfile(workers).map(({ id, total, disabled, foreign, cells }) => [
      id,
      total,
      disabled,
      foreign,
      ...cells.flat(),
    ]),
  ])

/**
 * The amounts are written in the order in which incomeDifferential lists them, so moving one there
 * puts it under the wrong heading.
 */
export const incomeCsv = (workers: readonly Worker[]): string =>
  equityCsv([
    [
      'Occupational Level',
      'Headcount',
      'Total Annual (R)',
      'Avg Monthly (R)',
      'Min Monthly (R)',
      'Max Monthly (R)',
    ],
    ...incomeDifferential(workers).map(({ id, headcount, ...amounts }) => [
      id,
      headcount,
      ...Object.values(amounts).map((amount) => amount.toFixed(2)),
    ]),
  ])
