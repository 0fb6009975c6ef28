import { useState } from 'react'
import { type Period, type PeriodPresetKey, periodPresetRange } from './periodPresets'

const PRESETS = {
  today: ['Today', 'today'],
  '7d': ['Last 7 days', 'last-7'],
  '30d': ['Last 30 days', 'last-30'],
  '90d': ['Last 90 days', 'last-90'],
  mtd: ['Month to date', 'mtd'],
  ytd: ['Year to date', 'ytd'],
  custom: ['Custom', 'last-30'],
} satisfies Record<string, [string, PeriodPresetKey]>

export type PeriodPreset = keyof typeof PRESETS

export const REPORT_PERIODS = (Object.keys(PRESETS) as PeriodPreset[]).map((value) => ({
  value,
  label: PRESETS[value][0],
}))

/** The days that a preset means today. Custom takes the days given, and its own where there is none. */
export function resolvePeriodPreset(
  key: PeriodPreset,
  from?: string,
  to?: string,
): Period & { name: string } {
  const [name, preset] = PRESETS[key]
  const period = periodPresetRange(preset)
  if (key !== 'custom') return { ...period, name }
  return { from: from || period.from, to: to || period.to, name }
}

const shortDay = (day: string) => day.replace(/^\d*(\d\d)-(\d\d)-(\d\d)$/, '$3/$2/$1')

/**
 * The period of a report screen. Columns that hold a day are compared with its days, time stamps with
 * `startOfTradingDayIso(from)` and `endOfTradingDayIso(to)`.
 */
export function usePeriod(initial: PeriodPreset = '30d') {
  const [period, setPeriod] = useState(() => {
    const { from, to } = resolvePeriodPreset(initial)
    return { key: initial, from, to }
  })
  return {
    ...period,
    /** Such as 01/03/25 – 30/03/25. */
    label: `${shortDay(period.from)} – ${shortDay(period.to)}`,
    set: (key: PeriodPreset, from: string, to: string) => setPeriod({ key, from, to }),
  }
}
