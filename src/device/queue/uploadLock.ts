import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { newId } from '@/shared/ids'

const LOCK_NAME = 'tillora.uploads'

/** Browsers wake a hidden tab's timers once a minute at worst, so a holder that is alive shows it by then. */
const DEAD_AFTER_MS = 90_000
const BEAT_EVERY_MS = 5_000
const ASK_EVERY_MS = 250

/**
 * Runs work while no other window of this device uploads anything. Only the outermost caller takes the lock: what
 * runs inside would wait for itself.
 */
export function withUploadLock<Result>(work: () => Promise<Result>): Promise<Result> {
  return navigator.locks ? navigator.locks.request(LOCK_NAME, work) : withLease(work)
}

interface Lease {
  id: typeof LOCK_NAME
  entity_type: 'lock'
  holder: string | null
  beat: number
}

const changeLease = async (change: (current: Lease | undefined) => Lease | undefined) =>
  (await offlineStorage.update<Lease>(STORES.SYNC_EVENTS, [LOCK_NAME], change))[0]

const lease = (holder: string | null, beat: number): Lease => ({
  id: LOCK_NAME,
  entity_type: 'lock',
  holder,
  beat,
})

/** For web views without locks: a note in the database that all windows share, kept alive by its holder. */
async function withLease<Result>(work: () => Promise<Result>): Promise<Result> {
  const holder = newId()
  try {
    await takeLease(holder)
  } catch (error) {
    // On a full disk the sales are the way out. Sent by two windows at once they still count once.
    console.warn('[offlineQueue] uploading without the lock', error)
    return work()
  }
  const whileMine = (change: (current: Lease) => Lease) =>
    changeLease((current) => (current?.holder === holder ? change(current) : undefined)).catch(() => {})
  const beating = setInterval(() => whileMine(({ beat }) => lease(holder, beat + 1)), BEAT_EVERY_MS)
  try {
    return await work()
  } finally {
    clearInterval(beating)
    await whileMine(({ beat }) => lease(null, beat))
  }
}

async function takeLease(holder: string): Promise<void> {
  let seen: Lease | undefined
  // Measured here and not by time stamps: a device's clock may be set while a window waits.
  let seenSince = performance.now()
  for (;;) {
    const isDead = performance.now() - seenSince > DEAD_AFTER_MS
    const current = await changeLease((found) => {
      const isSeen = found?.holder === seen?.holder && found?.beat === seen?.beat
      return !found?.holder || (isDead && isSeen) ? lease(holder, 0) : undefined
    })
    if (current?.holder === holder) return
    if (current?.holder !== seen?.holder || current?.beat !== seen?.beat) {
      seen = current
      seenSince = performance.now()
    }
    await new Promise((resolve) => setTimeout(resolve, ASK_EVERY_MS))
  }
}
