import { probeConnectivity } from '@/core/connectivity/connectivity'
import { getDesktopOnlineStatus } from '@/core/shell/desktopBridge'
import { isInstalledTerminal } from '@/core/shell/platform'
import { getTerminalAuth } from '@/device/terminalAuth'
import { readTerminalSession } from '@/device/terminalSession'
import { type CatalogPhase, cacheOfflineCatalog } from '../catalogue/offlineCatalog'
import { type UploadSummary, type Uploads, uploadAll } from '../sync/uploadAll'
import { readActiveBranchId, waitForBranch, whenBranchIsKnown } from './activeBranch'
import { type BootSyncPhase, setBootSyncStatus } from './bootSyncStatus'
import { cacheImagesInShell, prewarmReceiptLogos, type ShellImages } from './shellImages'
import { countVisibleRecords } from './visibleRecords'

const LAST_RUN_KEY = 'tillora.bootSync.lastRunAt'
/** Several things may start a sync within seconds, and one of them is enough. */
const AGAIN_AFTER_MS = 60_000
const BRANCH_LIMIT_MS = 45_000
const PROBE = { timeoutMs: 7_000, recentSuccessMs: 30_000 }

export type BootSyncResult =
  | { ran: false; skipped: 'not-terminal' | 'offline' | 'recent' | 'no-branch' }
  | {
      ran: true
      /** Records on the device, by where they came from. */
      counts: Record<string, number>
      upload: UploadSummary | null
      imageCacheResult: ShellImages | null
      elapsedMs: number
      /** What went wrong, stage by stage. The others did their work. */
      errors: string[]
    }

let running: Promise<BootSyncResult> | undefined

/**
 * Brings an installed terminal up to date by itself, and sends what waits on it. Never throws: whatever fails leaves
 * the till with what it had. Who asks while it runs gets the same run.
 */
export function runDesktopBootSync({ force = false } = {}): Promise<BootSyncResult> {
  if (!isInstalledTerminal()) return Promise.resolve({ ran: false, skipped: 'not-terminal' })
  running ??= run(force).finally(() => {
    running = undefined
  })
  return running
}

const isOnline = async () => (await getDesktopOnlineStatus()) !== false && (await probeConnectivity(PROBE))

async function run(force: boolean): Promise<BootSyncResult> {
  setBootSyncStatus('waiting', 'Confirming terminal is online', 0, { progress: 2, phase: 'online-check' })
  if (!(await isOnline())) {
    const message = 'Offline — using local data'
    setBootSyncStatus('error', message, 5_000, { progress: 0, phase: 'offline' })
    return { ran: false, skipped: 'offline' }
  }
  if (!force && ranLately()) {
    setBootSyncStatus('idle', '')
    return { ran: false, skipped: 'recent' }
  }
  if (!readActiveBranchId()) setBootSyncStatus('waiting', 'Waiting for branch')
  const branchId = await waitForBranch(BRANCH_LIMIT_MS)
  if (!branchId) {
    const message = 'No active branch yet — will retry once you sign in'
    setBootSyncStatus('error', message, 6_000, { progress: 0, phase: 'branch' })
    whenBranchIsKnown(() => void runDesktopBootSync({ force: true }))
    return { ran: false, skipped: 'no-branch' }
  }
  return syncBranch(branchId)
}

/** When the last run ended, in milliseconds; 0 before the first one. */
export const lastBootSyncAt = (): number => Number(localStorage.getItem(LAST_RUN_KEY)) || 0

/** A clock that was set back must not stop the sync until it has caught up. */
const ranLately = () => Math.abs(Date.now() - lastBootSyncAt()) < AGAIN_AFTER_MS

async function syncBranch(branchId: string): Promise<BootSyncResult> {
  const start = performance.now()
  const counts: Record<string, number> = {}
  const errors: string[] = []
  const attempt = <Result>(stage: string, work: Promise<Result>): Promise<Result | null> =>
    work.catch((error: Error) => {
      errors.push(`${stage}: ${error.message}`)
      return null
    })

  showSyncing('Refreshing terminal catalog', 5, 'catalog')
  // Sales are money and pictures are not: they don't wait until thousands of those have arrived.
  const uploading = attempt('upload', uploadAll(branchId))
  if (!getTerminalAuth({ branchId })) {
    const visible = await countVisibleRecords(branchId)
    Object.assign(counts, visible.counts)
    errors.push(...visible.errors)
  }
  Object.assign(counts, await attempt('offline-catalog', refreshCatalogue(branchId)))

  showSyncing('Uploading queued terminal data', 82, 'uploading')
  const uploads = await uploading
  errors.push(...uploadWarnings(uploads))

  const imageCacheResult = await attempt('image-cache', warmImages(branchId))
  try {
    localStorage.setItem(LAST_RUN_KEY, String(Date.now()))
  } catch {
    // The next start syncs sooner than it had to.
  }
  const total = Object.values(counts).reduce((sum, count) => sum + count, 0)
  const finished = { progress: 100, phase: 'done' } as const
  if (errors.length === 0) setBootSyncStatus('done', `${total} records refreshed`, 7_000, finished)
  else setBootSyncStatus('error', `${total} refreshed, ${errors.length} warning(s)`, 9_000, finished)
  const elapsedMs = Math.round(performance.now() - start)
  const upload = uploads?.summary ?? null
  console.info('[BootSync] complete', { counts, upload, errors, elapsedMs, imageCacheResult })
  return { ran: true, counts, upload, imageCacheResult, elapsedMs, errors }
}

const showSyncing = (message: string, progress: number, phase: BootSyncPhase) =>
  setBootSyncStatus('syncing', message, 0, { progress, phase })

/** Refused operations are no failure of the run, but a green dot must not hide them. */
function uploadWarnings(uploads: Uploads | null): string[] {
  if (!uploads) return []
  const { problems, summary } = uploads
  const refused = summary.failed + summary.needsReview
  return [...problems, ...(refused > 0 ? [`${refused} not accepted yet`] : [])].map(
    (text) => `upload: ${text}`,
  )
}

async function refreshCatalogue(branchId: string): Promise<Record<string, number>> {
  const tenantId = readTerminalSession()?.customer_id
  const result = await cacheOfflineCatalog({ branchId, tenantId, onProgress: showCatalogueProgress })
  return {
    products_cache: result.products,
    receipt_templates_cache: result.receiptTemplates,
    offline_extras: result.extras,
    sales_history: result.history.sales,
  }
}

/** Where each part of the download begins on the bar, and how much of it it takes. */
const SPANS: Record<CatalogPhase, [base: number, span: number]> = {
  products: [10, 25],
  images: [35, 20],
  extras: [55, 17],
  history: [72, 8],
}

export function showCatalogueProgress(
  phase: CatalogPhase,
  done: number,
  total: number,
  label?: string,
): void {
  const part = Math.min(1, Math.max(0, done / Math.max(total, 1)))
  const [base, span] = SPANS[phase]
  const messages: Record<CatalogPhase, string> = {
    products: `Downloading catalog ${done}/${total}`,
    images: `Caching images ${done}/${total}`,
    extras: `Syncing ${label ?? 'offline tables'} ${done}/${total}`,
    history: 'Pulling sales history',
  }
  showSyncing(messages[phase], base + Math.round(part * span), phase)
}

async function warmImages(branchId: string): Promise<ShellImages | null> {
  const logos = await prewarmReceiptLogos()
  const result = await cacheImagesInShell(branchId, logos, (total) =>
    showSyncing(`Warming image cache 0/${total}`, 92, 'images'),
  )
  if (result) showSyncing(`Image cache ready (${result.cached} cached)`, 96, 'images')
  return result
}
