import { useQuery } from '@tanstack/react-query'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { HOUR_COLUMNS, HourFigures, WORK_DATE } from '../hours/hourColumns'
import { useRange } from '../hours/month'
import { RangeFields } from '../hours/RangeFields'
import { type OwnHours, ownHoursOf } from './ownRecord'

const COLUMNS: DataColumn<OwnHours>[] = [WORK_DATE, ...HOUR_COLUMNS]

export function MyTimesheets({ employeeId }: { employeeId: string }) {
  const [range, setRange] = useRange()
  const { data, error, refetch } = useQuery(ownHoursOf(employeeId, range))
  return (
    <div className="grid grid-cols-1 gap-4">
      {/* Beside its label, the second day would go to the next line of a phone. */}
      <div className="max-sm:[&>div>span]:flex-col max-sm:[&>div>span]:items-start max-sm:[&>div>span]:gap-1">
        <RangeFields range={range} onChange={setRange} />
      </div>
      <HourFigures isShort rows={data ?? []} />
      <DataTable
        label="My Timesheets"
        name="hours"
        bare
        rows={data}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        empty={{ title: 'No entries' }}
      />
    </div>
  )
}
