/*
 * Shows the print jobs of a branch as a table, with counts in the subtitle, a re-queue button on
 * failed rows and a button that clears finished jobs. One query feeds all of it and is renewed in
 * two ways: by a timer whose pace depends on the data, and by onPrintJobsChanged when something is
 * announced for the branch. Both saves name the shared key in their refresh list, so the table
 * follows what was done here.
 */
import { useQuery } from '@tanstack/react-query'
import { RotateCcw } from 'lucide-react'
import { useEffect } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { sastTimeString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { PageHeader } from '@/ui/page/PageHeader'
import { useSave } from '@/ui/record/useSave'
import { onPrintJobsChanged } from './calls'
import { clearPrintJobs, type ListedPrintJob, nameOfJob, readJobsForPeople } from './printJobs'
import { printQueue } from './printQueue'

/**
 * First part of the query key and the entry in both refresh lists; they have to stay the same for
 * a save to reach this query.
 */
const JOBS = 'print_jobs'

const LOOK_MS = 30_000
/** Somebody watches whether a slip comes out. */
const WATCH_MS = 2000

/**
 * Waiting for a first or a further attempt. A late job still counts as pending in the subtitle,
 * though not for the fast timer.
 */
const isPending = ({ status }: ListedPrintJob) => ['queued', 'retrying'].includes(status)

const COLUMNS: DataColumn<ListedPrintJob>[] = [
  { key: 'printer_name', header: 'Printer', cell: ({ printer_name }) => printer_name ?? '—' },
  // Before the type: a phone has room for the first of what it leaves out.
  { key: 'status', header: 'Status', width: 320, hideOnPhone: true, cell: (job) => <Status job={job} /> },
  {
    key: 'job_type',
    header: 'Type',
    hideOnPhone: true,
    // Leaves out a missing order number without a trailing space: "Receipt 12", or just "Receipt".
    cell: (job) => [nameOfJob(job), job.order_number].filter(Boolean).join(' '),
  },
  {
    key: 'attempts',
    header: 'Attempts',
    width: 100,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ attempts, max_attempts }) => `${attempts}/${max_attempts}`,
  },
  {
    key: 'created_at',
    header: 'Time',
    width: 80,
    cell: ({ created_at }) => sastTimeString(created_at),
  },
  {
    key: 'actions',
    header: 'Actions',
    width: 80,
    sortable: false,
    csv: false,
    // Other states render nothing, so a slip that is still waiting or already printed can't be
    // queued again from here.
    cell: (job) => job.status === 'failed' && <Requeue job={job} />,
  },
]

export default function PrintQueuePage({ branchId }: { branchId: string }) {
  const { data, error, refetch, isFetching } = useQuery({
    queryKey: [JOBS, branchId, 'page'],
    queryFn: () => readJobsForPeople(branchId),
    // Looks every 2 seconds while some job is pending and on time, else every 30. A late job is
    // left out, or one till that is switched off would hold the page at the fast pace for as long
    // as it stays off.
    refetchInterval: ({ state }) =>
      state.data?.some((job) => isPending(job) && !job.is_late) ? WATCH_MS : LOOK_MS,
  })
  // The effect returns what onPrintJobsChanged returns, so leaving the page or changing the branch
  // ends the old subscription.
  useEffect(() => onPrintJobsChanged(branchId, () => void refetch()), [branchId, refetch])
  const clearing = useSave(() => clearPrintJobs(branchId), {
    success: 'Queue cleared',
    failure: 'The queue was not cleared',
    refresh: [JOBS],
  })
  // Undefined before the first answer, which is why the subtitle waits for data.
  const numberOf = (isCounted: (job: ListedPrintJob) => boolean) => data?.filter(isCounted).length
  return (
    <>
      <PageHeader
        title="Print Queue"
        subtitle={
          data && `${numberOf(isPending)} pending • ${numberOf(({ status }) => status === 'failed')} failed`
        }
        actions={
          <>
            <Button variant="outline" disabled={isFetching && !data} onClick={() => refetch()}>
              Refresh
            </Button>
            <Button variant="outline" disabled={clearing.isPending} onClick={() => clearing.mutate()}>
              Clear Done
            </Button>
          </>
        }
      />
      <DataTable
        label="Print jobs"
        rows={data}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        filters={[{ key: 'status', label: 'Status', kind: 'choice' }]}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        empty={{ title: 'No print jobs' }}
        fill
      />
    </>
  )
}

function Status({ job: { status, is_late, error_message } }: { job: ListedPrintJob }) {
  // Failure outranks lateness: a job that is both is marked 'now', not 'soon'.
  const needs = status === 'failed' ? 'now' : is_late ? 'soon' : undefined
  const reason = error_message ?? (is_late ? 'The till with this printer does not answer' : null)
  return (
    <>
      <State needs={needs}>{status}</State>
      {reason && status !== 'printed' && <span className="text-muted-foreground"> {reason}</span>}
    </>
  )
}

async function requeue({ branchId, jobId }: { branchId: string; jobId: string }): Promise<void> {
  // The queue reports a refusal in its answer instead of throwing. One id is sent, so the first
  // refusal is the one for this job, and throwing it makes useSave see a failure.
  const { refused } = await printQueue.retry(branchId, [jobId])
  if (refused[0]) throw new Error(refused[0].problem)
}

function Requeue({ job }: { job: ListedPrintJob }) {
  // COLUMNS is built outside the page component, so a row can't get the page's branchId prop and
  // reads the branch from the portal context.
  const { branchId } = usePortalContext().context
  const retrying = useSave(requeue, { success: 'Job re-queued', refresh: [JOBS] })
  return (
    <Button
      variant="ghost"
      size="icon"
      className="size-control-sm"
      aria-label={`Re-queue ${job.order_number ?? 'this job'}`}
      disabled={retrying.isPending}
      onClick={() => retrying.mutate({ branchId: branchId!, jobId: job.id })}
    >
      <RotateCcw />
    </Button>
  )
}
