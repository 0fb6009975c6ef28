/*
 * Gives a screen the age of the last successful sync, read anew from local storage every 30
 * seconds and whenever an event suggests that it changed.
 */
import { useEffect, useState } from 'react'
import {
  getLastSyncSuccessAt,
  getSyncStalenessDays,
  getSyncStalenessHours,
  getSyncStalenessThresholdDays,
  isSyncStale,
} from './syncStaleness'

const READ_EVERY_MS = 30_000

/**
 * Null ages mean that no success is stored; such a terminal is reported as never synced, and not
 * as stale.
 */
const readStaleness = () => {
  const lastSuccessAt = getLastSyncSuccessAt()
  return {
    lastSuccessAt,
    stalenessHours: getSyncStalenessHours(),
    stalenessDays: getSyncStalenessDays(),
    thresholdDays: getSyncStalenessThresholdDays(),
    isStale: isSyncStale(),
    neverSynced: lastSuccessAt === null,
  }
}

export type SyncStaleness = ReturnType<typeof readStaleness>

export function useSyncStaleness(): SyncStaleness {
  const [staleness, setStaleness] = useState(readStaleness)
  useEffect(() => {
    const read = () => setStaleness(readStaleness())
    // Staleness grows without any event, so the clock has to prompt a reading too.
    const timer = setInterval(read, READ_EVERY_MS)
    // Another window of this terminal may be the one that uploads.
    const events = ['tillora:connectivity-ok', 'storage']
    for (const event of events) window.addEventListener(event, read)
    return () => {
      clearInterval(timer)
      for (const event of events) window.removeEventListener(event, read)
    }
  }, [])
  return staleness
}
