import { backendClient } from '@/core/backendClient'
import type { Row } from '@/core/writes'

export type ShelfNews = ReadonlyMap<string, Row<'branch_stock'>>

/** A busy company sells all the time: its news are gathered, and told once a second. */
const TELL_EVERY_MS = 1000

interface Listener {
  /** Rows as they are now, by their ids. */
  onChanged: (rows: ShelfNews) => void
  /** Rows have come or gone, or the line was down and nobody knows what was missed. */
  onUnknown: () => void
}

/** Follows the stock of a branch, or of all branches that the user sees, until it is told to stop. */
export function followStock(branchId: string | undefined, { onChanged, onUnknown }: Listener): () => void {
  let changed = new Map<string, Row<'branch_stock'>>()
  let isUnknown = false
  let timer: ReturnType<typeof setTimeout> | undefined

  function tell() {
    timer = undefined
    if (changed.size > 0) onChanged(changed)
    if (isUnknown) onUnknown()
    changed = new Map()
    isUnknown = false
  }
  // Started by the first change, and not again by each that follows: else a busy hour would never be told.
  function tellSoon() {
    timer ??= setTimeout(tell, TELL_EVERY_MS)
  }

  const channel = backendClient
    .channel(`branch-stock-${branchId ?? 'all'}`)
    .on<Row<'branch_stock'>>(
      'postgres_changes',
      {
        event: '*',
        schema: 'public',
        table: 'branch_stock',
        ...(branchId && { filter: `branch_id=eq.${branchId}` }),
      },
      (change) => {
        if (change.eventType === 'UPDATE') changed.set(change.new.id, change.new)
        else isUnknown = true
        tellSoon()
      },
    )
    .subscribe((status) => {
      if (status !== 'SUBSCRIBED') return
      isUnknown = true
      tellSoon()
    })
  return () => {
    clearTimeout(timer)
    void backendClient.removeChannel(channel)
  }
}
