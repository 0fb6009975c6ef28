import { capitalised } from '@/shared/capitals'
import { day } from '@/shared/officeText'
import type { DataColumn } from '@/ui/DataTable'
import { Figure, FigureRow } from '@/ui/Figure'
import { State } from '@/ui/State'
import { type Hours, sumHours } from './timesheets'

interface HoursRow extends Hours {
  work_date: string
  source: string
  status: string
}

const hours = (key: keyof Hours, header: string): DataColumn<HoursRow> => ({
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
  hours('worked_hours', 'Worked'),
  hours('overtime_hours', 'OT'),
  hours('sunday_hours', 'Sun'),
  hours('public_holiday_hours', 'PH'),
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
  ['sunday_hours', 'Sunday', 'Shifts that lay there for the most part'],
  ['public_holiday_hours', 'Public holiday', 'Shifts that lay there for the most part'],
] as const

export function HourFigures({ rows }: { rows: readonly Hours[] }) {
  const sums = sumHours(rows)
  return (
    <FigureRow>
      {FIGURES.map(([key, label, note]) => (
        <Figure key={key} label={label} value={`${sums[key].toFixed(2)} h`} note={note} />
      ))}
    </FigureRow>
  )
}
