import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Clock, LoaderCircle, LogIn, LogOut } from 'lucide-react'
import { useEffect, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { dateTime } from '@/shared/officeText'
import { sastTimeString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { useCard } from '@/ui/ground'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { useSave } from '@/ui/record/useSave'
import { askClock, type Shift, shiftsOf } from './attendance'

/** Where people clock in who have no till, and who has been at work. */
export default function TimeAttendance() {
  const { tenantId, branchId } = usePortalContext().context
  return (
    <>
      <PageHeader title="Time & Attendance" subtitle="Staff clock-in/out and timesheets" />
      <TabbedSections
        tabs={[
          { value: 'clock', label: 'Clock In/Out', content: <OwnClock key={branchId} branchId={branchId} /> },
          {
            value: 'timesheet',
            label: 'Timesheet',
            content: tenantId && <Shifts tenantId={tenantId} branchId={branchId} />,
          },
        ]}
      />
    </>
  )
}

const TICK_MS = 1000

function Now() {
  const [now, setNow] = useState(() => new Date())
  useEffect(() => {
    const timer = setInterval(() => setNow(new Date()), TICK_MS)
    return () => clearInterval(timer)
  }, [])
  return (
    <div>
      <p className="font-semibold text-5xl tabular-nums">{sastTimeString(now)}</p>
      <p className="text-muted-foreground">
        {now.toLocaleDateString('en-ZA', { dateStyle: 'full', timeZone: 'Africa/Johannesburg' })}
      </p>
    </div>
  )
}

const OWN_SHIFT = ['staff_attendance', 'own']

/** The user's own clock. He has one shift at a time, wherever he began it. */
function OwnClock({ branchId }: { branchId?: string }) {
  const client = useQueryClient()
  const state = useQuery({
    queryKey: [...OWN_SHIFT, branchId],
    queryFn: () => askClock(branchId!),
    enabled: Boolean(branchId),
  })
  const clock = useSave((direction: 'in' | 'out') => askClock(branchId!, direction), {
    refresh: ['staff_attendance'],
    onSaved(reply) {
      client.setQueryData([...OWN_SHIFT, branchId], reply)
      tell(reply.result)
    },
  })
  const card = useCard()
  const shift = state.data?.openShift
  if (state.error && !state.data) {
    return <LoadError what="Your shift" error={state.error} onRetry={state.refetch} />
  }
  return (
    <div
      className={cn('mx-auto grid w-full max-w-md justify-items-center gap-6 px-8 py-10 text-center', card)}
    >
      <Clock aria-hidden className="size-14 text-muted-foreground" />
      <Now />
      <Button
        size="lg"
        className="w-full"
        variant={shift ? 'destructive' : 'default'}
        disabled={!state.data || clock.isPending}
        onClick={() => clock.mutate(shift ? 'out' : 'in')}
      >
        {clock.isPending ? <LoaderCircle className="animate-spin" /> : shift ? <LogOut /> : <LogIn />}
        {shift ? 'Clock Out' : 'Clock In'}
      </Button>
      <State>
        {!branchId
          ? 'Shifts belong to a store: open yours to clock in'
          : shift
            ? `Currently Clocked In, since ${dateTime(shift.clockIn)}`
            : state.data && 'Not Clocked In'}
      </State>
    </div>
  )
}

function tell(result: Awaited<ReturnType<typeof askClock>>['result']): void {
  switch (result?.outcome) {
    case 'clocked_in':
      return void notify.success('Clocked in successfully')
    case 'already_clocked_in':
      return void notify.info(`You are clocked in already, since ${dateTime(result.at)}`)
    case 'clocked_out':
      return void notify.success(`Clocked out — ${result.hours.toFixed(1)} hours worked`)
    case 'not_clocked_in':
      return void notify.info('You are clocked out already')
  }
}

const COLUMNS: DataColumn<Shift>[] = [
  {
    key: 'person',
    header: 'Staff Member',
    value: ({ person, user_id }) => person?.full_name || `${user_id?.slice(0, 8) ?? ''}...`,
    searchable: true,
  },
  {
    key: 'clock_in',
    header: 'Clock In',
    width: 170,
    hideOnPhone: true,
    cell: (row) => dateTime(row.clock_in),
  },
  {
    key: 'clock_out',
    header: 'Clock Out',
    width: 170,
    hideOnPhone: true,
    cell: (row) => dateTime(row.clock_out),
  },
  {
    key: 'hours_worked',
    header: 'Hours',
    width: 90,
    numeric: true,
    cell: ({ hours_worked }) => (hours_worked ? `${hours_worked.toFixed(1)}h` : '—'),
  },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    value: ({ status }) => (status === 'clocked_in' ? 'Active' : 'Completed'),
    cell: ({ status }) => <State>{status === 'clocked_in' ? 'Active' : 'Completed'}</State>,
  },
]

function Shifts({ tenantId, branchId }: { tenantId: string; branchId?: string }) {
  const { data, error, refetch } = useQuery(shiftsOf(tenantId, branchId))
  return (
    <DataTable
      label="Timesheet"
      rows={data}
      error={error}
      onRetry={refetch}
      columns={COLUMNS}
      searchPlaceholder="Search by name..."
      empty={{ title: 'No attendance records' }}
    />
  )
}
