import { backendClient } from '@/core/backendClient'
import { isNoConnection } from '@/device/queue/uploadErrors'

/*
 * How an open till hears that prices or products have changed: the backend counts the changes of each branch, and tells
 * the new count live. Whoever hears of one asks for what is new.
 */

/** The backend's own answers carry a code. A guest network's page and a line that has just gone don't. */
export const isAnswer = (error: object): boolean =>
  error instanceof Error ? !isNoConnection(error) : Boolean((error as { code?: string }).code)

const counts = new Map<string, number>()
const followers = new Set<(branchId: string) => void>()

/** The newest count that this page has heard of; 0 for none. */
export const heardCount = (branchId: string): number => counts.get(branchId) ?? 0

/** For whoever learns of a count by the way. */
export function hearCount(branchId: string, count: number | null | undefined): void {
  if (!count || count < heardCount(branchId)) return
  counts.set(branchId, count)
  // One that was heard before is told as well: what was asked for then may have got lost.
  for (const tell of followers) tell(branchId)
}

/**
 * An import counts every second or so, and all tills of a company hear of it at the same moment. Each waits a moment of
 * its own, which together with the answer stays far below the five seconds after which a cashier asks a wrong price.
 */
const SHORTEST_PAUSE_MS = 300
const LONGEST_PAUSE_MS = 1200

/** Without an answer the till still asks old prices. */
const TRY_AGAIN_MS = 3000

/** Where no live channel gets through, the till looks by itself. */
const LOOK_EVERY_MS = 60_000
/** A backend of an earlier release counts nothing. */
const ASK_EVERY_MS = 15 * 60_000

/**
 * Calls back whenever the branch's catalogue may have changed, until it is told to stop. One at a time for a branch. After a
 * call that rejects another follows.
 */
export function followCatalogue(branchId: string, changed: () => Promise<unknown>): () => void {
  let isLive = false
  let isCounted = true
  let waiting: ReturnType<typeof setTimeout> | undefined
  let lookingAgain: ReturnType<typeof setTimeout> | undefined
  const catchUp = () =>
    // Whom the backend refuses, it will refuse for a while.
    changed().catch((error) => lookAgain(isAnswer(error) ? LOOK_EVERY_MS : TRY_AGAIN_MS))
  const tell = (changedBranch: string) => {
    if (changedBranch !== branchId || waiting) return
    const pause = SHORTEST_PAUSE_MS + Math.random() * (LONGEST_PAUSE_MS - SHORTEST_PAUSE_MS)
    waiting = setTimeout(() => {
      waiting = undefined
      void catchUp()
    }, pause)
  }
  const look = async () => {
    const { data, error } = await backendClient
      .from('catalogue_versions')
      .select('version')
      .eq('branch_id', branchId)
      .maybeSingle()
    if (!error) return hearCount(branchId, data?.version)
    // Without a line there is no answer at all.
    isCounted = !error.code
    if (isCounted) lookAgain(TRY_AGAIN_MS)
  }
  /** Nobody tells a count twice. Where the channel is gone as well, its return is the next sign. */
  function lookAgain(inMs: number) {
    clearTimeout(lookingAgain)
    if (isLive) lookingAgain = setTimeout(look, inMs)
  }
  const channel = backendClient
    .channel(`catalogue-${branchId}`)
    .on(
      'postgres_changes',
      { event: '*', schema: 'public', table: 'catalogue_versions', filter: `branch_id=eq.${branchId}` },
      ({ new: row }) => hearCount(branchId, (row as { version?: number }).version),
    )
    .subscribe((status) => {
      isLive = status === 'SUBSCRIBED'
      // What was counted while nobody listened.
      if (isLive) void look()
    })
  const looking = setInterval(() => {
    if (!isLive && navigator.onLine) void look()
  }, LOOK_EVERY_MS)
  const asking = setInterval(() => {
    if (!isCounted && navigator.onLine) void catchUp()
  }, ASK_EVERY_MS)
  followers.add(tell)
  return () => {
    followers.delete(tell)
    for (const timer of [looking, asking]) clearInterval(timer)
    isLive = false
    for (const timer of [waiting, lookingAgain]) clearTimeout(timer)
    void backendClient.removeChannel(channel)
  }
}
