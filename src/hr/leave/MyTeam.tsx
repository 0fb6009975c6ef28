import { useQuery } from '@tanstack/react-query'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Section } from '@/ui/page/Section'
import { employeeName } from '../employees/employees'
import { LEAVE_DAYS, LEAVE_TYPE } from './leaveColumns'
import { type LeaveRequest, teamOf, teamRequestsOf } from './leaveRequests'
import { useLeaveDecision } from './useLeaveDecision'
import { useLeaveDetails } from './useLeaveDetails'

type Report = Awaited<ReturnType<ReturnType<typeof teamOf>['queryFn']>>[number]

const REQUEST: DataColumn<LeaveRequest>[] = [
  { key: 'employee', header: 'Employee', value: ({ employee }) => employeeName(employee) },
  { ...LEAVE_TYPE, hideOnPhone: true },
  ...LEAVE_DAYS,
]

const PEOPLE: DataColumn<Report>[] = [
  {
    key: 'last_name',
    header: 'Name',
    value: (row) => `${row.last_name} ${row.first_name}`,
    cell: employeeName,
  },
  { key: 'employee_number', header: 'Number', width: 130, hideOnPhone: true },
  {
    key: 'position',
    header: 'Position',
    hideOnPhone: true,
    value: ({ position }) => position?.title,
    cell: ({ position }) => position?.title || '—',
  },
  { key: 'email', header: 'Email', hideOnPhone: true, cell: ({ email }) => email || '—' },
]

/** The people whom somebody leads, and the leave that they wait for. */
export function MyTeam({ employeeId }: { employeeId: string }) {
  const team = useQuery(teamOf(employeeId))
  const requests = useQuery(teamRequestsOf(employeeId))
  const { column: decision, dialog } = useLeaveDecision()
  const details = useLeaveDetails()
  return (
    <div className="grid grid-cols-1 gap-4">
      <Section title="Pending Leave Approvals">
        <DataTable
          label="Pending Leave Approvals"
          name="approvals"
          bare
          rows={requests.data}
          error={requests.error}
          onRetry={requests.refetch}
          columns={[...REQUEST, decision]}
          onRowClick={details.open}
          empty={{ title: 'Nothing pending' }}
        />
        {dialog}
        {details.dialog}
      </Section>
      <Section title={`Direct Reports (${team.data?.length ?? 0})`}>
        <DataTable
          label="Direct Reports"
          name="team"
          bare
          rows={team.data}
          error={team.error}
          onRetry={team.refetch}
          columns={PEOPLE}
          empty={{ title: 'No direct reports' }}
        />
      </Section>
    </div>
  )
}
