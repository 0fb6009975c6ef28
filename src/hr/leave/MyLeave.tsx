import { useQuery } from '@tanstack/react-query'
import { Plus, X } from 'lucide-react'
import { useState } from 'react'
import { day } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { confirm } from '@/ui/layers/confirm'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { LeaveRequestForm } from './LeaveRequestForm'
import { ownBalancesOf } from './leaveBalances'
import { LEAVE_DAYS, LEAVE_STATE, LEAVE_TYPE } from './leaveColumns'
import { cancelLeave, type OwnRequest, ownRequestsOf, REFRESHED_BY_LEAVE } from './leaveRequests'
import { useLeaveDetails } from './useLeaveDetails'

interface MyLeaveProps {
  employee: { id: string; tenant_id: string; branch_id: string | null }
}

/** What is left of an employee's own leave, and what he has asked for. */
export function MyLeave({ employee }: MyLeaveProps) {
  return (
    <div className="grid grid-cols-1 gap-4">
      <Section title="Current Balances">
        <Balances employeeId={employee.id} />
      </Section>
      <Requests employee={employee} />
    </div>
  )
}

function Balances({ employeeId }: { employeeId: string }) {
  const { data, error, refetch } = useQuery(ownBalancesOf(employeeId))
  if (error && !data) return <LoadError what="Your balances" error={error} onRetry={refetch} />
  if (!data) return <Skeleton className="h-20" />
  if (data.length === 0) {
    return (
      <p className="text-muted-foreground">
        No balances yet — your HR will run accrual on the first pay cycle.
      </p>
    )
  }
  return (
    <StatRow>
      {data.map(({ id, type, balance_days, cycle_end_date }) => (
        <StatCard
          key={id}
          label={type?.name ?? '—'}
          value={(balance_days ?? 0).toFixed(1)}
          sub={`days available, until ${day(cycle_end_date)}`}
        />
      ))}
    </StatRow>
  )
}

/** Approved leave can be called off until it begins; after that it is up to whoever approved it. */
const mayCancel = ({ status, start_date }: OwnRequest) =>
  status === 'pending' || (status === 'approved' && start_date > sastDateString())

function Requests({ employee }: MyLeaveProps) {
  const found = useQuery(ownRequestsOf(employee.id))
  const [isAsking, setAsking] = useState(false)
  const details = useLeaveDetails()
  const { mutate, isPending } = useSave(cancelLeave('Cancelled by employee'), {
    success: 'Cancelled',
    refresh: REFRESHED_BY_LEAVE,
  })

  async function cancel({ id, start_date, end_date }: OwnRequest) {
    const isAgreed = await confirm({
      title: 'Cancel this leave request?',
      consequence: `You are expected at work from ${day(start_date)} to ${day(end_date)}.`,
      action: 'Cancel request',
      cancel: 'Keep it',
      destructive: true,
    })
    if (isAgreed) mutate(id)
  }

  const cancelling: DataColumn<OwnRequest> = {
    key: 'cancel',
    header: '',
    width: 72,
    sortable: false,
    csv: false,
    cell: (request) =>
      mayCancel(request) && (
        <Button
          variant="ghost"
          size="icon"
          className="-my-2"
          aria-label="Cancel"
          title="Cancel"
          disabled={isPending}
          onClick={() => void cancel(request)}
        >
          <X />
        </Button>
      ),
  }
  return (
    <Section
      title="My Leave Requests"
      action={
        <Button size="sm" onClick={() => setAsking(true)}>
          <Plus />
          Request leave
        </Button>
      }
    >
      <DataTable
        label="My Leave Requests"
        name="leave"
        bare
        rows={found.data}
        error={found.error}
        onRetry={found.refetch}
        columns={[LEAVE_TYPE, ...LEAVE_DAYS, LEAVE_STATE, cancelling]}
        onRowClick={details.open}
        empty={{ title: 'No requests submitted yet' }}
      />
      {details.dialog}
      <FormDialog open={isAsking} onClose={() => setAsking(false)}>
        <LeaveRequestForm tenantId={employee.tenant_id} own={employee} />
      </FormDialog>
    </Section>
  )
}
