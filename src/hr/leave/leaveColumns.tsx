import { capitalised } from '@/shared/capitals'
import { day } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import type { DataColumn } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import type { OwnRequest } from './leaveRequests'

const YEAR = / \d{4}$/

/** A phone has one line for all that stands beside the name: "4 Feb – 13 Feb". */
function FirstDay({ request: { start_date, end_date } }: { request: OwnRequest }) {
  const isThisYear = end_date.slice(0, 4) === sastDateString().slice(0, 4)
  return (
    <>
      <span className="max-sm:hidden">{day(start_date)}</span>
      <span className="sm:hidden">
        {day(start_date).replace(YEAR, '')} – {day(end_date).replace(isThisYear ? YEAR : '', '')}
      </span>
    </>
  )
}

export const LEAVE_TYPE: DataColumn<OwnRequest> = {
  key: 'type',
  header: 'Type',
  value: ({ type }) => type?.name ?? '—',
}

export const LEAVE_DAYS: DataColumn<OwnRequest>[] = [
  {
    key: 'start_date',
    header: 'From',
    width: 120,
    hideOnPhone: true,
    cell: (row) => <FirstDay request={row} />,
  },
  {
    key: 'end_date',
    header: 'To',
    width: 120,
    hideOnPhone: 'entirely',
    cell: ({ end_date }) => day(end_date),
  },
  {
    key: 'total_days',
    header: 'Days',
    width: 80,
    numeric: true,
    hideOnPhone: true,
    cell: ({ total_days }) => total_days.toFixed(1),
  },
]

export const LEAVE_STATE: DataColumn<OwnRequest> = {
  key: 'status',
  header: 'Status',
  width: 110,
  cell: ({ status }) => (
    <State needs={status === 'pending' ? 'soon' : undefined}>{capitalised(status)}</State>
  ),
}
