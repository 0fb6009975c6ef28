/*
 * Runs branch deletions and shows how far each has come. A deletion enters a shared list in the
 * query cache when it starts, updates its entry with each report from deleteBranch, and leaves the
 * list when it ends either way. DeletionProgress draws whatever stands in that list, so it needs
 * no tie to the component that started the deletion.
 */
import { type QueryClient, useQuery, useQueryClient } from '@tanstack/react-query'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { count } from '@/shared/officeText'
import { Progress } from '@/ui/figures/Progress'
import { Alert } from '@/ui/page/Alert'
import { useSave } from '@/ui/record/useSave'
import { deleteBranch, LISTS_OF_BRANCHES, type ListedBranch } from './branches'

interface Deletion {
  id: string
  name: string
  /** Null until the first answer. */
  salesLeft: number | null
  /**
   * The highest number reported so far, used as the length of the bar. After reports of 500 and
   * 300 it is still 500, and the bar stands at 200. Should the number rise to 520, this rises too,
   * so progress never falls below zero.
   */
  salesAtFirst: number
}

/** Held by the queries, for a deletion goes on while its user is on another page. */
const KEY = ['branch-deletions']

/**
 * Before the first deletion the cache holds nothing, hence the empty default.
 */
const changeDeletions = (client: QueryClient, change: (running: readonly Deletion[]) => Deletion[]) =>
  client.setQueryData<Deletion[]>(KEY, (running = []) => change(running))

async function deleteInSight(
  client: QueryClient,
  { id, name }: Pick<ListedBranch, 'id' | 'name'>,
): Promise<void> {
  changeDeletions(client, (running) => [...running, { id, name, salesLeft: null, salesAtFirst: 0 }])
  // The lists are refreshed at the first report only, not at each one; useSave refreshes them
  // again after the end.
  let isFirst = true
  try {
    await deleteBranch(id, (salesLeft) => {
      changeDeletions(client, (running) =>
        running.map((deletion) =>
          deletion.id === id
            ? { ...deletion, salesLeft, salesAtFirst: Math.max(deletion.salesAtFirst, salesLeft) }
            : deletion,
        ),
      )
      // It is switched off from now on.
      if (isFirst) for (const list of LISTS_OF_BRANCHES) void client.invalidateQueries({ queryKey: [list] })
      isFirst = false
    })
  } finally {
    // Runs after a failure too, so no alert is left behind for a deletion that has stopped.
    changeDeletions(client, (running) => running.filter((deletion) => deletion.id !== id))
  }
}

export function useDeletion() {
  const client = useQueryClient()
  const { refreshDemoStatus } = usePortalContext()
  return useSave((branch: Pick<ListedBranch, 'id' | 'name'>) => deleteInSight(client, branch), {
    success: (_, { name }) => `Branch "${name}" deleted`,
    failure: 'Failed to delete branch',
    refresh: LISTS_OF_BRANCHES,
    // Without a demo branch there is nothing left to show in demo mode.
    onSaved: refreshDemoStatus,
  })
}

export function useDeletions(): readonly Deletion[] {
  // Never fetches by itself: the query only subscribes to what changeDeletions writes into the
  // cache.
  const { data } = useQuery<Deletion[]>({ queryKey: KEY, queryFn: () => [], enabled: false })
  return data ?? []
}

export function DeletionProgress() {
  // Before the first report the bar gets null instead of a number. The title leaves out the count
  // both then and at 0.
  return useDeletions().map(({ id, name, salesLeft, salesAtFirst }) => (
    <Alert
      key={id}
      title={`${name} is being deleted${salesLeft ? `: ${count(salesLeft)} sales left` : ''}`}
      className="mb-3"
    >
      <Progress
        label={`Deleting ${name}`}
        value={salesLeft === null ? null : salesAtFirst - salesLeft}
        max={salesAtFirst}
      />
      <p className="text-muted-foreground">
        The tills of other branches go on selling. Leave this window open; if it closes, go on from the
        archive.
      </p>
    </Alert>
  ))
}
