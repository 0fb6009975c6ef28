/*
 * Lets a user edit what the branches offer of one modifier group, and saves all edits together.
 * Saved overrides come from a query, while edits collect in a map by branch id; each branch's rows
 * get their own entry from both. Saving first asks for consent if some branch would be left with
 * nothing to choose, then writes, reads again and empties the map. A reset of a single item skips
 * the map and goes to the backend at once. While either is under way, all rows are locked.
 */
import { useQuery } from '@tanstack/react-query'
import { useCallback, useEffect, useState } from 'react'
import { Table, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { confirm } from '@/ui/layers/confirm'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { useSave } from '@/ui/record/useSave'
import { BranchModifierRows } from './BranchModifierRows'
import {
  branchModifiersQuery,
  leftWithoutChoice,
  type ModifierChange,
  NO_CHANGES,
  resetItem,
  saveBranchModifiers,
} from './branchModifiers'
import type { ListedStore } from './ListingsOfProduct'
import { UnsavedBar } from './UnsavedBar'

const REFRESHED = ['branch_modifier_items']

interface BranchModifierTableProps {
  group: { id: string; name: string; min_select: number | null; is_required: boolean }
  branches: readonly ListedStore[]
  onDirty: (isDirty: boolean) => void
}

/** What each branch offers of one group, and for how much. */
export function BranchModifierTable({ group, branches, onDirty }: BranchModifierTableProps) {
  const { data, error, refetch } = useQuery(branchModifiersQuery(group.id))
  // A branch without edits has no entry, which is why the size of the map is enough to tell
  // whether anything is unsaved.
  const [changes, setChanges] = useState(NO_CHANGES)
  const isDirty = changes.size > 0
  useLeaveGuard(isDirty)
  useEffect(() => {
    onDirty(isDirty)
    // When the table goes away, as it does when another group is chosen, the parent must not go on
    // believing that there are unsaved edits.
    return () => onDirty(false)
  }, [isDirty, onDirty])
  const saving = useSave(() => saveBranchModifiers(group.id, changes), {
    success: 'Modifier overrides saved',
    failure: 'Failed to save',
    refresh: REFRESHED,
    async onSaved() {
      // The edits are dropped only after the fresh data is there. In the other order the fields
      // would jump back to the old values until the answer came.
      await refetch()
      setChanges(NO_CHANGES)
    },
  })
  const resetting = useSave(
    ({ branchId, itemId }: { branchId: string; itemId: string }) => resetItem(branchId, itemId),
    { success: 'Reset to default', failure: 'Failed to reset', refresh: REFRESHED },
  )
  // Must keep its identity between drawings, or the memo on the rows would be of no use.
  const change = useCallback(
    (branchId: string, next: (now: ModifierChange | undefined) => ModifierChange | undefined) =>
      setChanges((now) => {
        // An undefined result takes the branch out of the map, so undoing the last edit can make
        // the table clean again. The entries of other branches stay the same objects, and their
        // rows needn't be drawn again.
        const changed = next(now.get(branchId))
        const others = [...now].filter(([id]) => id !== branchId)
        return new Map(changed ? [...others, [branchId, changed]] : others)
      }),
    [],
  )
  // Handed to the rows as it is; an arrow function written in the markup would be new on each
  // drawing and defeat their memo.
  const { mutate: reset } = resetting

  // A failed refresh doesn't replace a table that already has data, since that would take the
  // edits out of sight.
  if (error && !data) return <LoadError what="The overrides" error={error} onRetry={refetch} />
  if (!data) return <Skeleton className="h-96" aria-label="Loading…" />

  // Counts single edits, not branches: one branch with two changed items and a switched group
  // gives 3, though the map holds one entry.
  const count = [...changes.values()].reduce(
    (sum, { isEnabled, items }) => sum + items.size + (isEnabled === undefined ? 0 : 1),
    0,
  )

  async function save() {
    // Here for the compiler: the check above doesn't narrow data inside a hoisted function. The
    // bar that calls this is drawn only once data is there.
    if (!data) return
    // Judged on the saved state and the edits together. If the list is empty, the question is
    // skipped and saving starts directly.
    const without = leftWithoutChoice(group, data.items, branches, data.branches, changes)
    const isAgreed =
      without.length === 0 ||
      (await confirm({
        title: `Leave nothing to choose for “${group.name}”?`,
        consequence: `${without.map(({ name }) => name).join(', ')}: tills there go on selling what asks for it, and no longer ask.`,
        action: 'Save all the same',
      }))
    if (isAgreed) saving.mutate()
  }

  const isBusy = saving.isPending || resetting.isPending
  return (
    <section className="grid min-w-0 grid-cols-1 content-start gap-3 max-sm:pb-14">
      <div className="flex flex-wrap items-baseline gap-x-3">
        <h2 className="font-semibold">{group.name}</h2>
        <p className="text-muted-foreground">
          {data.items.length} items × {branches.length} branches
        </p>
      </div>
      <Table>
        <TableHeader>
          <TableRow>
            <TableHead>Branch</TableHead>
            <TableHead>Group enabled</TableHead>
            <TableHead>Item</TableHead>
            <TableHead>Available</TableHead>
            <TableHead>Price (R)</TableHead>
            <TableHead>
              <span className="sr-only">Reset</span>
            </TableHead>
          </TableRow>
        </TableHeader>
        {branches.map((branch) => (
          <BranchModifierRows
            key={branch.id}
            branch={branch}
            items={data.items}
            stored={data.branches.get(branch.id)}
            change={changes.get(branch.id)}
            disabled={isBusy}
            onChange={change}
            onReset={reset}
          />
        ))}
      </Table>
      <UnsavedBar
        changes={count}
        saveLabel="Save changes"
        isSaving={saving.isPending}
        onDiscard={() => setChanges(NO_CHANGES)}
        onSave={() => void save()}
      />
    </section>
  )
}
