import { number, quotient, sumOf, withWidths } from '../report/columns'
import type { Report } from '../report/report'

/** How long a station takes, from order to ready. */
interface PrepTimes {
  station: string
  tickets: number
  completed: number
  /** Those whose minutes are known, and the minutes. */
  timed: number
  minutes: number
  p95: number
}

const tenths = (minutes: number) => Math.round(minutes * 10) / 10
const average = (minutes: number, tickets: number) => tenths(quotient(minutes, tickets))

export const KDS_PREP_TIMES: Report<PrepTimes> = {
  id: 'kds-prep-times',
  title: 'KDS prep times by station',
  period: 'last-7',
  fileName: 'kds_prep_times',
  rowKey: (row) => row.station,
  // Nobody can tell the slowest of two months from the slowest of each.
  isWhole: true,
  columns: withWidths({ tickets: 100, completed: 120, avg_prep_min: 180, p95_prep_min: 180 }, [
    { key: 'station', label: 'Station', accessor: (row) => row.station },
    number('tickets', 'Tickets'),
    number('completed', 'Completed'),
    {
      key: 'avg_prep_min',
      label: 'Avg Prep (min)',
      tooltip: 'Mean minutes from order received to ready, across completed tickets.',
      numeric: true,
      accessor: (row) => average(row.minutes, row.timed),
      total: (rows) => average(sumOf(rows, 'minutes'), sumOf(rows, 'timed')),
    },
    {
      key: 'p95_prep_min',
      label: 'P95 Prep (min)',
      tooltip: '95th percentile prep time — 95% of tickets finished faster than this.',
      numeric: true,
      accessor: (row) => tenths(row.p95),
    },
  ]),
}

/** What came to the kitchen in one hour of the day, and how far it is. */
interface StationLoad {
  hour: string
  pending: number
  in_progress: number
  ready: number
  served: number
  total: number
}

export const KDS_STATION_LOAD: Report<StationLoad> = {
  id: 'kds-station-load',
  title: 'KDS load by hour',
  period: 'last-7',
  fileName: 'kds_station_load',
  rowKey: (row) => row.hour,
  sort: (a, b) => a.hour.localeCompare(b.hour),
  columns: withWidths({ pending: 100, in_progress: 115, ready: 90, served: 95, total: 90 }, [
    { key: 'hour', label: 'Hour', accessor: (row) => row.hour },
    number('pending', 'Pending'),
    number('in_progress', 'In Progress'),
    number('ready', 'Ready'),
    number('served', 'Served'),
    number('total', 'Total'),
  ]),
}
