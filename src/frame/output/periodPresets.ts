/*
 * Turns the name of a preset into the first and last trading day it covers, seen from a reference
 * day. Each entry of `PRESETS` pairs a label with a function from today to two dates, built from
 * three patterns: from a start up to today, the whole span before the current one, or a number of
 * days ending today. `periodPresetRange` looks the entry up, runs it and formats both dates as day
 * texts.
 */
import {
  addDays,
  addYears,
  startOfMonth,
  startOfQuarter,
  startOfWeek,
  startOfYear,
  subMonths,
  subQuarters,
} from 'date-fns'
import { onShopClock } from '@/shared/clockTime'
import { dateToDay } from '@/ui/fields/dateText'

/** Whole trading days, "YYYY-MM-DD", both of them included. */
export interface Period {
  from: string
  to: string
}

/**
 * Without the option, date-fns begins the week on Sunday.
 */
const monday = (day: Date) => startOfWeek(day, { weekStartsOn: 1 })

/** On 1 March; what comes before it in a calendar year belongs to the financial year before. */
function startOfFinancialYear(day: Date): Date {
  // Months count from 0, so 2 is March. On 15 January 2025 this gives 1 March 2025, which is still
  // ahead, so the year began on 1 March 2024.
  const march = new Date(day.getFullYear(), 2, 1)
  return day < march ? addYears(march, -1) : march
}

const upTo = (start: (today: Date) => Date) => (today: Date) => [start(today), today] as const

/**
 * Steps back from the start of the current span, not from today, so lengths of months don't
 * matter: 31 March gives 1 March, hence 1 to 28 February.
 */
const lastBefore = (start: (today: Date) => Date, before: (from: Date) => Date) => (today: Date) => {
  const next = start(today)
  return [before(next), addDays(next, -1)] as const
}

/**
 * Today counts as one of the days: 7 on 3 March 2024 goes back 6, to 26 February.
 */
const rolling = (days: number) => upTo((today) => addDays(today, 1 - days))

/** In the order in which they are offered, and in which a period is recognised. */
const PRESETS = {
  today: ['Today', rolling(1)],
  yesterday: [
    'Yesterday',
    lastBefore(
      (today) => today,
      (day) => addDays(day, -1),
    ),
  ],
  'this-week': ['This week', upTo(monday)],
  'last-week': ['Last week', lastBefore(monday, (day) => addDays(day, -7))],
  mtd: ['Month to date', upTo(startOfMonth)],
  'last-month': ['Last month', lastBefore(startOfMonth, (day) => subMonths(day, 1))],
  qtd: ['Quarter to date', upTo(startOfQuarter)],
  'last-quarter': ['Last quarter', lastBefore(startOfQuarter, (day) => subQuarters(day, 1))],
  ytd: ['Year to date (calendar)', upTo(startOfYear)],
  'this-fy': ['This financial year (SA)', upTo(startOfFinancialYear)],
  'last-fy': ['Last financial year (SA)', lastBefore(startOfFinancialYear, (day) => addYears(day, -1))],
  'last-7': ['Last 7 days', rolling(7)],
  'last-30': ['Last 30 days', rolling(30)],
  'last-90': ['Last 90 days', rolling(90)],
} satisfies Record<string, [string, (today: Date) => readonly [Date, Date]]>

export type PeriodPresetKey = keyof typeof PRESETS

export const PERIOD_PRESETS = (Object.keys(PRESETS) as PeriodPresetKey[]).map((value) => ({
  value,
  label: PRESETS[value][0],
}))

export function periodPresetRange(key: PeriodPresetKey, reference?: Date): Period
export function periodPresetRange(key: string, reference?: Date): Period | undefined
export function periodPresetRange(key: string, reference = onShopClock()): Period | undefined {
  // Inherited names such as "toString" would otherwise be found and called as presets.
  if (!Object.hasOwn(PRESETS, key)) return
  // Drops the time of day, so that both ends are midnights of local calendar days.
  const today = new Date(reference.getFullYear(), reference.getMonth(), reference.getDate())
  const [from, to] = PRESETS[key as PeriodPresetKey][1](today)
  return { from: dateToDay(from), to: dateToDay(to) }
}
