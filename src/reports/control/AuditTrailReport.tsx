import { backendClient } from '@/core/backendClient'
import { dateTime } from '@/shared/officeText'
import type { RowSource } from '@/ui/dataTable/backendRows'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import type { ReportPlace } from '../center/catalogue'
import { daysText } from '../report/daysText'
import type { ReportScope } from '../report/report'
import { type AuditEntry, recordOf, whoDid } from './auditTrail'
import { ControlList } from './ControlList'
import { within } from './periodOfList'

const auditTrailOf = (scope: ReportScope) => () =>
  within(
    backendClient.from('audit_trail').select('id, created_at, action_type, table_name, record_id, person'),
    scope,
    // Types take every column of a view for one that may be empty.
  ) as unknown as ReturnType<RowSource<AuditEntry>>

const COLUMNS: DataColumn<AuditEntry>[] = [
  { key: 'created_at', header: 'When', width: 170, cell: (row) => dateTime(row.created_at) },
  { key: 'person', header: 'User', searchable: true, sortable: false, hideOnPhone: true, cell: whoDid },
  { key: 'action_type', header: 'Action', searchable: true, sortable: false, hideOnPhone: true },
  {
    key: 'table_name',
    header: 'Entity',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: (row) => row.table_name || '—',
  },
  {
    key: 'record_id',
    header: 'Record',
    width: 110,
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: recordOf,
  },
]

export default function AuditTrailReport(place: ReportPlace) {
  return (
    <ControlList {...place}>
      {(scope) => (
        <DataTable
          label="User audit trail"
          note={`User audit trail • ${daysText(scope)}`}
          name="audit"
          source={auditTrailOf(scope)}
          columns={COLUMNS}
          defaultSort={{ key: 'created_at', direction: 'desc' }}
          searchPlaceholder="Search user, action, entity…"
          empty={{ title: 'Nothing was noted in this period' }}
        />
      )}
    </ControlList>
  )
}
