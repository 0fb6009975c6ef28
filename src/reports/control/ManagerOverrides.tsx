import { useQuery } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { counted } from '@/shared/counted'
import { count, dateTime, money } from '@/shared/officeText'
import type { RowSource } from '@/ui/dataTable/backendRows'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import type { DataFilter } from '@/ui/dataTable/filters'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { Skeleton } from '@/ui/page/Skeleton'
import type { ReportPlace } from '../center/catalogue'
import { askReport } from '../report/askReport'
import { daysText } from '../report/daysText'
import type { ReportReply, ReportScope } from '../report/report'
import { ControlList } from './ControlList'
import { within } from './periodOfList'

const KINDS = ['Approval Request', 'Refund', 'Void', 'Override'] as const

/** Something that a manager was asked for or has allowed. */
interface Override {
  id: string
  created_at: string
  kind: (typeof KINDS)[number]
  type: string
  entity: string
  reason: string | null
  requested_by: string | null
  approved_by: string | null
  /** What a refund gave back, or a discount took off. */
  amount: number | null
  status: string | null
}

const overridesOf = (scope: ReportScope) => () =>
  within(
    backendClient
      .from('manager_overrides')
      .select('id, created_at, kind, type, entity, reason, requested_by, approved_by, amount, status'),
    scope,
    // Types take every column of a view for one that may be empty.
  ) as unknown as ReturnType<RowSource<Override>>

const text = (key: 'entity' | 'reason' | 'requested_by' | 'approved_by', header: string) => ({
  key,
  header,
  searchable: true,
  sortable: false,
  hideOnPhone: 'entirely' as const,
  cell: (row: Override) => row[key] || '—',
})

const COLUMNS: DataColumn<Override>[] = [
  { key: 'created_at', header: 'Date', width: 170, cell: (row) => dateTime(row.created_at) },
  { key: 'type', header: 'Type', sortable: false, hideOnPhone: true },
  text('entity', 'Entity'),
  { ...text('reason', 'Reason'), hideOnPhone: true },
  text('requested_by', 'Requested By'),
  text('approved_by', 'Approved By'),
  {
    key: 'amount',
    header: 'Amount',
    width: 110,
    numeric: true,
    sortable: false,
    cell: ({ amount }) => (amount === null ? '—' : money(amount)),
  },
  {
    key: 'status',
    header: 'Status',
    width: 100,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ status }) => status || '—',
  },
]

const FILTERS: DataFilter<Override>[] = [
  {
    key: 'kind',
    label: 'Type',
    kind: 'choice',
    options: KINDS.map((value) => ({ value, label: value })),
  },
]

export default function ManagerOverrides(place: ReportPlace) {
  return (
    <ControlList {...place}>
      {(scope) => (
        <>
          <Sums scope={scope} />
          <DataTable
            label="Manager approvals, overrides, refunds & voids"
            note={`Manager approvals, overrides, refunds & voids • ${daysText(scope)}`}
            name="overrides"
            source={overridesOf(scope)}
            columns={COLUMNS}
            filters={FILTERS}
            defaultSort={{ key: 'created_at', direction: 'desc' }}
            searchPlaceholder="Search reason, person…"
            empty={{ title: 'Nobody asked for anything in this period' }}
          />
        </>
      )}
    </ControlList>
  )
}

interface Sum extends Pick<Override, 'kind'> {
  count: number
  amount: number
}

/** Of the whole period: the table has read its first rows only. */
function Sums({ scope }: { scope: ReportScope }) {
  const { data, error } = useQuery({
    queryKey: ['reports', 'manager-overrides', scope],
    queryFn: async () => ((await askReport('manager-overrides', scope, {})) as ReportReply<Sum>).rows,
  })
  if (!data && !error) return <Skeleton className="h-20" />
  const sumOf = (kind: Sum['kind']) => data?.find((sum) => sum.kind === kind) ?? { count: 0, amount: 0 }
  const refunds = sumOf('Refund')
  // The list below offers to try again.
  const known = (value: string) => (data ? value : '—')
  const note = data ? 'in this period' : 'could not be loaded'
  return (
    <StatRow>
      <StatCard label="Approval requests" value={known(count(sumOf('Approval Request').count))} sub={note} />
      <StatCard
        label="Refunds"
        value={known(money(refunds.amount))}
        sub={data ? counted(refunds.count, 'refund') : note}
      />
      <StatCard label="Voids" value={known(count(sumOf('Void').count))} sub={note} />
    </StatRow>
  )
}
