import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { Link } from 'react-router'
import type { PartialPlace } from '@/core/place'
import { useCanOpen } from '@/frame/navigation/useNavigation'
import { tabPath } from '@/frame/tabs/officePage'
import { day, money } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { Section } from '@/ui/page/Section'
import { ClosureDialog } from './ClosureDialog'
import { type CashSession, type Closure, readClosures, readSessions, sessionState } from './cashUps'
import { SessionDialog } from './SessionDialog'
import { Variance } from './Variance'

const REFRESH_MS = 60_000

interface CashUpHistoryProps extends PartialPlace {
  limit?: number
}

const LISTS = [
  { value: 'closures', label: 'Z-Reports (Day-End)' },
  { value: 'sessions', label: 'Terminal Sessions' },
] as const

/** The latest day ends and drawers: of one branch, or of a company with the names of its branches. */
export function CashUpHistory(props: CashUpHistoryProps) {
  const [list, setList] = useState<(typeof LISTS)[number]['value']>('closures')
  const canOpen = useCanOpen()
  const links = [{ label: 'View report', path: `${tabPath('reports')}&report=daily-cashup` }].filter(
    ({ path }) => canOpen(path),
  )
  const toggle = (
    <SegmentedToggle options={LISTS} value={list} onChange={setList} className="max-sm:[&_button]:px-2" />
  )
  return (
    <Section
      title="Cash-Up History"
      action={
        <p className="flex gap-4">
          {links.map(({ label, path }) => (
            <Link key={path} to={path} className="text-muted-foreground hover:text-foreground">
              {label}
            </Link>
          ))}
        </p>
      }
    >
      {list === 'closures' ? (
        <Closures {...props} toggle={toggle} />
      ) : (
        <Sessions {...props} toggle={toggle} />
      )}
    </Section>
  )
}

const CLOSURE_COLUMNS: readonly DataColumn<Closure>[] = [
  { key: 'trading_date', header: 'Date', width: 116, cell: (closure) => day(closure.trading_date) },
  { key: 'branch', header: 'Branch', value: (closure) => closure.branches.name, hideOnPhone: true },
  {
    key: 'total_revenue',
    header: 'Turnover',
    numeric: true,
    width: 120,
    cell: (each) => money(each.total_revenue),
  },
  {
    key: 'cash_expected',
    header: 'Cash Exp.',
    numeric: true,
    hideOnPhone: 'entirely',
    width: 130,
    cell: (each) => money(each.cash_expected),
  },
  {
    key: 'cash_counted',
    header: 'Cash Cnt.',
    numeric: true,
    hideOnPhone: 'entirely',
    width: 130,
    cell: (each) => money(each.cash_counted),
  },
  {
    key: 'variance',
    header: 'Variance',
    numeric: true,
    width: 130,
    cell: (each) => <Variance amount={each.variance ?? 0} />,
  },
]

const SESSION_COLUMNS: readonly DataColumn<CashSession>[] = [
  { key: 'session_number', header: 'Session', width: 146, cell: (session) => session.session_number ?? '—' },
  { key: 'branch', header: 'Branch', value: (session) => session.branches.name, hideOnPhone: true },
  {
    key: 'terminal',
    header: 'Terminal',
    value: (session) => session.terminals?.name ?? '—',
    hideOnPhone: true,
  },
  { key: 'status', header: 'Status', value: sessionState, hideOnPhone: true, width: 120 },
  {
    key: 'opening_balance',
    header: 'Float',
    numeric: true,
    hideOnPhone: 'entirely',
    width: 120,
    cell: (each) => money(each.opening_balance),
  },
  {
    key: 'closing_balance',
    header: 'Counted',
    numeric: true,
    width: 100,
    cell: (each) => money(each.closing_balance),
  },
  {
    key: 'variance',
    header: 'Variance',
    numeric: true,
    width: 100,
    cell: (each) => <Variance amount={each.variance} />,
  },
]

/** In the list of one branch its name says nothing. */
const columnsFor = <Row,>(columns: readonly DataColumn<Row>[], branchId: PartialPlace['branchId']) =>
  branchId ? columns.filter(({ key }) => key !== 'branch') : columns

type ListProps = CashUpHistoryProps & { toggle: ReactNode }

function Closures({ limit = 7, toggle, ...place }: ListProps) {
  const [opened, setOpened] = useState<Closure>()
  const { data, error, refetch } = useQuery({
    queryKey: ['day_end_closures', 'latest', place.branchId ?? place.tenantId, limit],
    queryFn: () => readClosures(place, limit),
    refetchInterval: REFRESH_MS,
  })
  return (
    <>
      <DataTable
        label="Z-Reports"
        inAddress={false}
        columns={columnsFor(CLOSURE_COLUMNS, place.branchId)}
        rows={data}
        error={error}
        onRetry={refetch}
        onRowClick={setOpened}
        toolbar={toggle}
        empty={{ title: 'No day-end closures yet. Run a Z-Report to see history here.' }}
      />
      {opened && <ClosureDialog closure={opened} onClose={() => setOpened(undefined)} />}
    </>
  )
}

function Sessions({ limit = 7, toggle, ...place }: ListProps) {
  const [opened, setOpened] = useState<CashSession>()
  const { data, error, refetch } = useQuery({
    queryKey: ['cash_register_sessions', 'latest', place.branchId ?? place.tenantId, limit],
    queryFn: () => readSessions(place, limit),
    refetchInterval: REFRESH_MS,
  })
  return (
    <>
      <DataTable
        label="Terminal Sessions"
        inAddress={false}
        columns={columnsFor(SESSION_COLUMNS, place.branchId)}
        rows={data}
        error={error}
        onRetry={refetch}
        onRowClick={setOpened}
        toolbar={toggle}
        empty={{ title: 'No terminal sessions yet' }}
      />
      {opened && <SessionDialog session={opened} onClose={() => setOpened(undefined)} />}
    </>
  )
}
