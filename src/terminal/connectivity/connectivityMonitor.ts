import { logTerminalActivity } from '@/core/activityLog/activityLog'
import type { PartialPlace } from '@/core/place'
import { onDesktopOnlineChange, onDesktopShowToast, setPendingSyncBadge } from '@/core/shell/desktopBridge'
import { isDesktop } from '@/core/shell/platform'
import { pullSalesDelta } from '@/device/history/pullSalesHistory'
import { isTerminalDevice } from '@/device/terminalSession'
import { notify } from '@/ui/layers/toast'
import { drainAll, isAnythingWaiting } from '../queue/drainAll'
import { getOfflineSyncSummary } from '../queue/offlineQueue'
import { bootCatalogSyncDone, runBootCatalogSync } from './bootCatalogSync'
import { ConnectionJudge, OFFLINE_FAILURE_THRESHOLD, probeBackendReachable } from './connectionState'
import { syncAfterReconnect } from './reconnectSync'

const PROBE_EVERY_MS = 60_000
const PULL_EVERY_MS = 30_000

export interface OfflineSyncStatus {
  isOnline: boolean
  /** Operations of every kind that wait on this device. */
  pendingSales: number
  lastSync: Date | null
}

/*
 * One monitor for the page, however many screens show its state: each with its own would announce every outage as
 * often as there are screens.
 */
let status: OfflineSyncStatus = { isOnline: true, pendingSales: 0, lastSync: null }
const listeners = new Set<() => void>()

function setStatus(changes: Partial<OfflineSyncStatus>): void {
  status = { ...status, ...changes }
  for (const listener of listeners) listener()
}

export const getSyncStatus = (): OfflineSyncStatus => status

export function subscribeSyncStatus(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

let scope: PartialPlace = {}

/**
 * Whose sales this device keeps a copy of. The office shows what waits here too, and a manager's phone has no use for two
 * weeks of sales.
 */
const keptBranch = () => (isTerminalDevice() ? scope.branchId : null)

export async function refreshPendingCount(): Promise<void> {
  try {
    const { total } = await getOfflineSyncSummary()
    setStatus({ pendingSales: total })
    await setPendingSyncBadge(total)
  } catch (error) {
    console.error('Error checking offline status:', error)
  }
}

export async function syncPendingSales(): Promise<void> {
  await syncAfterReconnect(keptBranch())
  await refreshPendingCount()
  setStatus({ lastSync: new Date() })
}

/** What was queued in a hiccup too short to be called an outage must not wait for the next real one. */
async function sendWhatWaits(): Promise<void> {
  await refreshPendingCount()
  if (!status.isOnline || !(await isAnythingWaiting().catch(() => true))) return
  try {
    await drainAll()
  } catch (error) {
    console.warn('Quiet sync failed:', error)
  }
  await refreshPendingCount()
}

/** What is said of the line takes the place of what was said before. */
const LINE_MESSAGE = 'line'

function announce(isOnline: boolean, data?: object): void {
  if (isOnline) {
    logTerminalActivity('connectivity', 'Connection restored — starting sync', data, 'success')
    notify.success('Connection restored', {
      id: LINE_MESSAGE,
      description: 'Syncing pending transactions...',
    })
    void syncPendingSales()
    return
  }
  logTerminalActivity('connectivity', 'Terminal went OFFLINE', data, 'warn')
  notify.warning('Operating offline', {
    id: LINE_MESSAGE,
    description: 'Transactions will be queued for sync',
  })
}

const refreshCatalogue = () =>
  runBootCatalogSync(scope.branchId, scope.tenantId, { force: !bootCatalogSyncDone() })

function watchConnection(): () => void {
  const judge = new ConnectionJudge()
  let isWatching = true
  const check = async (announces: boolean) => {
    const isOnline = await judge.check()
    if (!isWatching || isOnline === status.isOnline) return
    // The judge is slow to believe in an outage. That the shell has found one is no reason to call it over.
    if (isOnline && judge.failures > 0) return
    setStatus({ isOnline })
    if (announces) announce(isOnline, { failures: judge.failures, threshold: OFFLINE_FAILURE_THRESHOLD })
  }
  const recheck = () => void check(true)
  const recheckAndSend = () => void check(true).then(sendWhatWaits)
  void check(false).then(sendWhatWaits)
  const timer = setInterval(recheckAndSend, PROBE_EVERY_MS)
  const events = ['offline', 'tillora:connectivity-ok']
  for (const event of events) window.addEventListener(event, recheck)
  window.addEventListener('online', recheckAndSend)
  return () => {
    isWatching = false
    clearInterval(timer)
    for (const event of events) window.removeEventListener(event, recheck)
    window.removeEventListener('online', recheckAndSend)
  }
}

/** The desktop shell hears of a lost cable at once, but also cries wolf when a VPN or a second card goes. */
function watchShell(): () => void {
  let last: boolean | undefined
  const stopListening = onDesktopOnlineChange(async (signal) => {
    if (signal === last) return
    last = signal
    const isReachable = await probeBackendReachable()
    if (!signal && isReachable) {
      last = true
      logTerminalActivity('connectivity', 'Ignored native offline signal — Supabase still reachable')
    }
    if (signal && !isReachable) return
    if (isReachable !== status.isOnline) {
      setStatus({ isOnline: isReachable })
      announce(isReachable)
    }
    if (signal) await refreshCatalogue()
  })
  const stopToasts = onDesktopShowToast(({ type, title, description }) => {
    const show = { error: notify.error, warning: notify.warning }[type ?? ''] ?? notify.info
    show(title ?? '', { description })
  })
  return () => {
    stopListening()
    stopToasts()
  }
}

function watchBranch(): () => void {
  if (isDesktop()) void refreshCatalogue()
  const pull = () => void (navigator.onLine && pullSalesDelta(keptBranch()))
  pull()
  const pulling = setInterval(pull, PULL_EVERY_MS)
  return () => {
    clearInterval(pulling)
  }
}

let screens = 0
let stopPage = () => {}
let stopBranch = () => {}

/** Runs the monitor for as long as any screen of a terminal shows its state. Returns what ends it. */
export function watchTerminal(next: PartialPlace): () => void {
  if (screens++ === 0) {
    const [stopConnection, stopShell] = [watchConnection(), watchShell()]
    stopPage = () => {
      stopConnection()
      stopShell()
    }
  }
  if (screens === 1 || next.branchId !== scope.branchId || next.tenantId !== scope.tenantId) {
    stopBranch()
    scope = next
    stopBranch = next.tenantId ? watchBranch() : () => {}
  }
  return () => {
    if (--screens > 0) return
    stopPage()
    stopBranch()
  }
}
