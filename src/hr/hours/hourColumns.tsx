import { capitalised } from '@/shared/capitals'
import { day, hours } from '@/shared/officeText'
import type { DataColumn } from '@/ui/dataTable/DataTable'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { Skeleton } from '@/ui/page/Skeleton'
import { type Hours, sumHours } from './timesheets'

interface HoursRow extends Hours {
  work_date: string
  source: string
  status: string
}

const hoursOf = (key: keyof Hours, header: string): DataColumn<HoursRow> => ({
  key,
  header,
  width: 90,
  numeric: true,
  hideOnPhone: key === 'worked_hours' ? undefined : 'entirely',
  cell: (row) => row[key].toFixed(2),
})

export const WORK_DATE: DataColumn<HoursRow> = {
  key: 'work_date',
  header: 'Date',
  width: 130,
  cell: ({ work_date }) => day(work_date),
}

/** How long somebody has worked on a day, who says so, and whether it has been looked at. */
export const HOUR_COLUMNS: DataColumn<HoursRow>[] = [
  hoursOf('worked_hours', 'Worked'),
  hoursOf('overtime_hours', 'OT'),
  hoursOf('sunday_hours', 'Sun'),
  hoursOf('public_holiday_hours', 'PH'),
  {
    key: 'source',
    header: 'Source',
    width: 100,
    hideOnPhone: 'entirely',
    value: (row) => capitalised(row.source),
  },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    hideOnPhone: true,
    value: ({ status }) => capitalised(status),
    cell: ({ status }) => (
      <State needs={status === 'review' ? 'soon' : undefined}>{capitalised(status)}</State>
    ),
  },
]

const FIGURES = [
  ['worked_hours', 'Total worked', 'All hours below'],
  ['overtime_hours', 'Overtime', 'Beyond 45 hours a week'],
  ['sunday_hours', 'Sunday', 'Paid as Sunday work'],
  ['public_holiday_hours', 'Public holiday', 'Paid as holiday work'],
] as const

const SHORT: Partial<Record<keyof Hours, string>> = {
  worked_hours: 'Worked',
  public_holiday_hours: 'Public hol.',
}

interface HourFiguresProps {
  /** Without rows they are still being read. */
  rows: readonly Hours[] | undefined
  /** For phones, on which people look at their own. */
  isShort?: boolean
}

export function HourFigures({ rows, isShort }: HourFiguresProps) {
  const sums = rows && sumHours(rows)
  return (
    <StatRow>
      {FIGURES.map(([key, label, note]) => (
        <StatCard
          key={key}
          label={(isShort && SHORT[key]) || label}
          value={sums ? hours(sums[key]) : <Skeleton className="my-1 h-6 w-24 sm:h-8" />}
          sub={note}
        />
      ))}
    </StatRow>
  )
}
