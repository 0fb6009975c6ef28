/*
 * Lets a user pick a modifier group from a searchable list and edit its overrides beside it. The
 * list and the branches come from two queries, and the chosen group is handed with the branches to
 * a table that keeps its own edits. The table reports back whether it has unsaved ones, and
 * choosing another group asks first if so. Permission and mode are checked around all this, before
 * the queries start.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { activeBranchesOf } from '@/core/companyBranches'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { cn } from '@/ui/cn'
import { SearchField } from '@/ui/dataTable/DataTableToolbar'
import { Badge } from '@/ui/figures/Badge'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { askToDiscard } from '@/ui/record/useLeaveGuard'
import { BranchModifierTable } from './BranchModifierTable'
import { groupsQuery } from './branchModifiers'
import { ForDistributors } from './ForDistributors'

export default function ModifierDistribution() {
  const { tenantId } = usePortalContext().context
  if (!tenantId) return null
  // The inner component is mounted only when the guard lets its children through, so a user who is
  // refused doesn't set off its queries.
  return (
    <ForDistributors
      tenantId={tenantId}
      refused="Permission required"
      purpose="use this tool"
      whenOff="Modifier distribution is only active when your customer is in franchisor-controlled mode. Switch the toggle in Settings → Menu Control."
    >
      <Modifiers tenantId={tenantId} />
    </ForDistributors>
  )
}

function Modifiers({ tenantId }: { tenantId: string }) {
  const groups = useQuery(groupsQuery(tenantId))
  const branches = useQuery(activeBranchesOf(tenantId))
  const [search, setSearch] = useState('')
  // The id is kept, not the group, so a refresh of the list also renews the name and limits given
  // to the table.
  const [chosenId, setChosenId] = useState<string>()
  // Set by the table, which also sets it back to false when it is taken away.
  const [isDirty, setIsDirty] = useState(false)
  // A query counts as failed only while it has no data at all; an error on a later refresh leaves
  // the screen as it is. Retrying repeats just the query found here.
  const failed = [groups, branches].find(({ data, error }) => error && !data)
  if (failed) return <LoadError what="The modifiers" error={failed.error} onRetry={failed.refetch} />
  if (!groups.data || !branches.data) return <Skeleton className="h-96" aria-label="Loading…" />

  // Spaces around the search text and the case of letters don't matter: " SAU" finds "Sauces". An
  // empty search leaves all groups in the list.
  const found = groups.data.filter(({ name }) => name.toLowerCase().includes(search.trim().toLowerCase()))
  // Looked up among all groups, not the found ones, so typing in the search doesn't close the
  // table and lose its edits. If the group is gone after a refresh, the hint to select one comes
  // back.
  const chosen = groups.data.find(({ id }) => id === chosenId)

  async function choose(id: string) {
    // A click on the open group does nothing, not even ask. For another one the question comes
    // before the id changes, because the table is keyed by the group: a new id mounts a new table,
    // and the old one's edits are lost.
    if (id === chosenId || (isDirty && !(await askToDiscard()))) return
    setChosenId(id)
  }

  return (
    <>
      <h2 className="font-semibold">Modifier Distribution</h2>
      <p className="text-muted-foreground max-sm:hidden">
        Control which modifier groups and items are available at each branch, and override price adjustments
        per branch.
      </p>
      <div className="grid min-w-0 grid-cols-1 gap-x-8 gap-y-3 lg:grid-cols-[16rem_minmax(0,1fr)]">
        <div className="grid content-start gap-2">
          <SearchField text={search} onType={setSearch} placeholder="Search modifier groups…" />
          {found.length === 0 && <p className="py-3 text-muted-foreground">No modifier groups</p>}
          <ul className="-mx-3 max-h-[60dvh] overflow-y-auto max-lg:max-h-52">
            {found.map((group) => (
              <li key={group.id}>
                <button
                  type="button"
                  aria-pressed={group.id === chosenId}
                  className={cn(
                    'focus-ring w-full rounded-md px-3 py-2 text-left hover:bg-muted',
                    group.id === chosenId && 'bg-muted',
                  )}
                  onClick={() => void choose(group.id)}
                >
                  <span className="flex items-center justify-between gap-2 font-medium">
                    {group.name}
                    {group.is_required && <Badge variant="outline">Required</Badge>}
                  </span>
                  <span className="text-muted-foreground text-xs">
                    min {group.min_select ?? 0} / max {group.max_select ?? '∞'}
                  </span>
                </button>
              </li>
            ))}
          </ul>
        </div>
        {chosen ? (
          <BranchModifierTable key={chosen.id} group={chosen} branches={branches.data} onDirty={setIsDirty} />
        ) : (
          <EmptyState title="Select a modifier group to manage per-branch overrides." />
        )}
      </div>
    </>
  )
}
