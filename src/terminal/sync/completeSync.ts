/*
 * Runs the complete sync of a terminal and publishes how far it is. The state lives in this
 * module: `change` replaces it and tells the listeners, who then read it through
 * `getCompleteSync`. A run loads the catalogue, refreshes the shift closures and uploads last;
 * only when all of that has worked is the time written to localStorage. A failure ends the run in
 * the phase 'error', which keeps what earlier stages brought.
 */
import { logTerminalActivity } from '@/core/activityLog/activityLog'
import type { PartialPlace } from '@/core/place'
import { forceRefreshShiftClosures } from '@/dayend/syncShiftClosures'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { type CatalogResult, cacheOfflineCatalog } from '../catalogue/offlineCatalog'
import { type UploadSummary, uploadAll } from './uploadAll'

const LAST_RUN_KEY = 'pos.lastCompleteSync'
const Z_READ_DAYS = 21

/**
 * `SyncStage` is derived from this list, and `isRunning` counts each of these as under way.
 * 'idle', 'done' and 'error' stay out because they are states of rest.
 */
export const SYNC_STAGES = ['products', 'images', 'extras', 'history', 'uploading'] as const
export type SyncStage = (typeof SYNC_STAGES)[number]

export interface CompleteSyncProgress {
  phase: 'idle' | SyncStage | 'done' | 'error'
  /** Of the stage that is under way. */
  done: number
  total: number
  label?: string
  result?: CatalogResult
  upload?: UploadSummary
  error?: string
  errorPhase?: SyncStage
}

const IDLE: CompleteSyncProgress = { phase: 'idle', done: 0, total: 0 }

/*
 * One run for the page: it goes on while its dialog is closed, and who opens the dialog again finds it.
 */
let progress = IDLE
const listeners = new Set<() => void>()

/**
 * Assigns before it calls the listeners, as they get no argument and read the state themselves. A
 * new object each time lets them see a change by comparing references.
 */
function change(changes: Partial<CompleteSyncProgress>): void {
  progress = { ...progress, ...changes }
  for (const listener of listeners) listener()
}

export const getCompleteSync = (): CompleteSyncProgress => progress

export function subscribeCompleteSync(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export const isRunning = ({ phase }: CompleteSyncProgress): boolean =>
  phase !== 'idle' && phase !== 'done' && phase !== 'error'

export function forgetFinishedRun(): void {
  if (isRunning(progress) || progress === IDLE) return
  // Replaces the state, since merging would keep the old result, upload and error. The empty
  // change after it is there to wake the listeners.
  progress = IDLE
  change({})
}

export function readLastCompleteSync(): Date | null {
  try {
    const time = new Date(localStorage.getItem(LAST_RUN_KEY) ?? '')
    // A stored text that is no date gives an invalid Date instead of throwing, so it has to be
    // caught by its NaN time.
    return Number.isNaN(time.getTime()) ? null : time
  } catch {
    return null
  }
}

/** Fetches everything that a terminal needs to trade without a line, and then sends what waits on it. */
export async function runCompleteSync({ branchId, tenantId }: PartialPlace): Promise<void> {
  if (!branchId) {
    notify.error('No branch on this terminal')
    return
  }
  // Nothing is awaited between this check and the change to 'products', so two quick presses can't
  // start two runs.
  if (isRunning(progress)) return
  progress = IDLE
  change({ phase: 'products' })
  try {
    const result = await cacheOfflineCatalog({
      branchId,
      tenantId,
      force: true,
      // `label` is passed on even when undefined, which clears the label of the step before.
      onProgress: (phase, done, total, label) => change({ phase, done, total, label }),
    })
    await forceRefreshShiftClosures(branchId, Z_READ_DAYS)
    // The result is stored before the upload starts, so a failed upload still shows which
    // catalogue arrived.
    change({ phase: 'uploading', result })
    const upload = await sendWaiting(branchId)
    // Written before 'done' is announced: a listener that reads the last time on that change finds
    // the new one.
    noteFinished()
    change({ phase: 'done', upload })
    announce(result, upload)
  } catch (error) {
    const message = failureText(error, 'unknown error')
    // `progress.phase` is read before `change` overwrites it, and so still names the stage that
    // failed. The refresh of the closures has no stage of its own; its failure goes under the last
    // one that was reported.
    change({ phase: 'error', errorPhase: progress.phase as SyncStage, error: message })
    notify.error(`Complete Sync failed: ${message}`)
  }
}

/** Throws when a kind of operation could not be sent at all: that is no complete sync. */
async function sendWaiting(branchId: string): Promise<UploadSummary> {
  try {
    const { summary, problems } = await uploadAll(branchId)
    // Stored before the throw below, so the counts of what did get through stay visible beside the
    // error.
    change({ upload: summary })
    if (problems.length > 0) throw new Error(problems[0])
    // Refused items don't fail the run. With one failed and none to review the level is 'warn',
    // and the run still ends as 'done'.
    const level = summary.failed + summary.needsReview > 0 ? 'warn' : 'success'
    logTerminalActivity('sync', 'Complete Sync upload stage finished', summary, level)
    return summary
  } catch (error) {
    const data = { error: (error as Error).message }
    logTerminalActivity('sync', 'Complete Sync upload stage failed', data, 'error')
    throw error
  }
}

function noteFinished(): void {
  try {
    localStorage.setItem(LAST_RUN_KEY, new Date().toISOString())
  } catch {
    // The dialog then shows the time before.
  }
}

export const uploadText = (upload: UploadSummary): string =>
  [
    `${upload.synced} sale(s)`,
    `${upload.closures} branch cash-up(s)`,
    `${upload.zreads} terminal Z-read(s)`,
    `${upload.sessions} login shift(s)`,
    `${upload.held} held`,
    `${upload.payouts} pay-out(s)`,
    `${upload.recons} recon(s)`,
  ].join(', ')

function announce({ products, images, extras, users }: CatalogResult, upload: UploadSummary): void {
  // Two failed and one to review give a warning that ends in "3 not accepted yet"; `uploadText`
  // doesn't mention them.
  const refused = upload.failed + upload.needsReview
  const text = `Complete Sync done — ${products} products, ${images} images, ${extras} extras, ${users} users`
  const description = `Uploaded ${uploadText(upload)}`
  if (refused === 0) notify.success(text, { description })
  else notify.warning(text, { description: `${description} · ${refused} not accepted yet` })
}
