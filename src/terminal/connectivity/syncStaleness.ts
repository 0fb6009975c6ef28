const LAST_SUCCESS_KEY = 'tillora.sync.lastSuccessAt'
const MAX_STALE_DAYS_KEY = 'tillora.sync.maxStaleDays'
const DEFAULT_MAX_STALE_DAYS = 3
const HOUR_MS = 3_600_000
const DAY_MS = 24 * HOUR_MS

/** A number above 0, or nothing: whatever else stands there counts as absent. */
function readNumber(key: string): number | null {
  try {
    const value = Number(localStorage.getItem(key))
    return Number.isFinite(value) && value > 0 ? value : null
  } catch {
    return null
  }
}

/** Noted after every upload that found the backend, whatever it achieved. */
export function markSyncSuccess(at: number = Date.now()): void {
  try {
    localStorage.setItem(LAST_SUCCESS_KEY, String(at))
  } catch {
    // The banner then shows the time before.
  }
}

export const getLastSyncSuccessAt = (): number | null => readNumber(LAST_SUCCESS_KEY)

/** Null for a terminal that has never synced. */
export function getSyncStalenessMs(): number | null {
  const last = getLastSyncSuccessAt()
  return last === null ? null : Math.max(0, Date.now() - last)
}

const stalenessIn = (unit: number) => {
  const staleness = getSyncStalenessMs()
  return staleness === null ? null : staleness / unit
}

export const getSyncStalenessHours = (): number | null => stalenessIn(HOUR_MS)
export const getSyncStalenessDays = (): number | null => stalenessIn(DAY_MS)

export const getSyncStalenessThresholdDays = (): number =>
  readNumber(MAX_STALE_DAYS_KEY) ?? DEFAULT_MAX_STALE_DAYS

export function isSyncStale(thresholdDays: number = getSyncStalenessThresholdDays()): boolean {
  const days = getSyncStalenessDays()
  return days !== null && days > thresholdDays
}
