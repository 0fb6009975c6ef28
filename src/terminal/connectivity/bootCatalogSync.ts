import { logTerminalActivity } from '@/core/activityLog/activityLog'

/** A whole catalogue is some megabytes: often enough for new prices, and no burden for a bad line. */
const BOOT_CATALOG_SYNC_MIN_INTERVAL_MS = 15 * 60_000

let lastStart = Number.NEGATIVE_INFINITY
let running: Promise<void> | undefined
let isDone = false

/** Whether a run has succeeded since the page was opened. Until then callers force it. */
export const bootCatalogSyncDone = (): boolean => isDone

/** Brings the catalogue of a terminal up to date. Never throws: the old one stays, and the next check tries again. */
export function runBootCatalogSync(
  branchId: string | null | undefined,
  tenantId: string | null | undefined,
  { force = false } = {},
): Promise<void> {
  if (!branchId) return Promise.resolve()
  if (!force && performance.now() - lastStart < BOOT_CATALOG_SYNC_MIN_INTERVAL_MS) return Promise.resolve()
  running ??= sync(branchId, tenantId).finally(() => {
    running = undefined
  })
  return running
}

async function sync(branchId: string, tenantId: string | null | undefined): Promise<void> {
  lastStart = performance.now()
  try {
    const { cacheOfflineCatalog } = await import('../catalogue/offlineCatalog')
    await cacheOfflineCatalog({ branchId, tenantId })
    isDone = true
    logTerminalActivity(
      'sync',
      'Boot catalog sync complete — terminal is offline-ready',
      { branchId },
      'success',
    )
  } catch (error) {
    console.warn('Auto catalog refresh failed:', error)
    const message = 'Boot catalog sync FAILED — will retry on next online check'
    logTerminalActivity('sync', message, { branchId, error }, 'warn')
  }
}
