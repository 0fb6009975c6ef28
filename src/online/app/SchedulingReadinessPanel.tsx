/*
 * Shows how far scheduling is set up at the branches enabled for a company's app. One query covers
 * them all; its result gives a single verdict at the top and a block for each branch below, built
 * from the same facts and findings that the readiness page of a single branch uses.
 */
import { useQuery } from '@tanstack/react-query'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import { Facts } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { SchedulingFindings, schedulingFacts } from './SchedulingFindings'
import { allChecksReady, type SchedulingReadiness, schedulingOf } from './schedulingReadiness'

/**
 * The ids come from outside; the panel doesn't look up which branches are enabled.
 */
interface SchedulingReadinessPanelProps {
  /**
   * Goes to schedulingOf as its first argument, where AppReadiness passes the tenant's id.
   */
  customerId: string
  /** The branches that the company's app takes orders for. */
  enabledBranchIds?: readonly string[] | null
}

export function SchedulingReadinessPanel({ customerId, enabledBranchIds }: SchedulingReadinessPanelProps) {
  // A missing list is treated like an empty one. Both lead to the message that no branches are
  // enabled, which is chosen before error and data are looked at.
  const branchIds = enabledBranchIds ?? []
  const { data: branches, error, refetch } = useQuery(schedulingOf(customerId, branchIds))
  // The error is tested before the data, so a failed refetch replaces branches that were already
  // on the screen. The skeleton is left for the time when there is neither.
  return (
    <Section
      title="Collection scheduling readiness"
      note="Per enabled branch: saved trading hours, enabled collection windows, slot interval, default capacity and blocked periods. A live online-ordering app is not release-ready while an enabled branch has no saved trading hours."
    >
      {branchIds.length === 0 ? (
        <p className="text-muted-foreground">No branches are enabled for this customer app yet.</p>
      ) : error ? (
        <LoadError what="Scheduling readiness" error={error} onRetry={refetch} />
      ) : branches ? (
        <div className="grid grid-cols-1 gap-6">
          {allChecksReady(branches) ? (
            <Alert variant="success">
              Every enabled branch has saved trading hours and an enabled collection window.
            </Alert>
          ) : (
            <Alert variant="destructive">
              Not release-ready: at least one enabled branch is missing saved scheduling data. Fix it in
              Branches &gt; Edit Branch &gt; Online ordering &amp; collection slots.
            </Alert>
          )}
          {branches.map((branch) => (
            <BranchReadiness key={branch.branchId} branch={branch} />
          ))}
        </div>
      ) : (
        <Skeleton className="h-40" />
      )}
    </Section>
  )
}

/**
 * Whether orders are accepted and whether scheduling is ready are separate fields, shown side by
 * side. Only missing readiness is marked as needing something; "Not accepting" is stated plainly.
 * The code after the name is left out where the branch has none.
 */
function BranchReadiness({ branch }: { branch: SchedulingReadiness }) {
  return (
    <div className="grid grid-cols-1 gap-2">
      <div className="flex flex-wrap items-baseline gap-x-4">
        <h3 className="font-medium">
          {branch.branchName}
          {branch.branchCode && <span className="text-muted-foreground"> · {branch.branchCode}</span>}
        </h3>
        <State>{branch.acceptsOnlineOrders ? 'Accepting orders' : 'Not accepting'}</State>
        <State needs={branch.ready ? undefined : 'now'}>
          {branch.ready ? 'Scheduling ready' : 'Not ready'}
        </State>
      </div>
      <Facts className="border-y" facts={schedulingFacts(branch, 'Default capacity')} />
      <SchedulingFindings {...branch} />
    </div>
  )
}
