const STORAGE_KEY = 'tillora.bootSync.status'

/** Tells the page of each change. Its detail is a `BootSyncStatus`. */
const STATUS_CHANGED = 'tillora:boot-sync-status'

export type BootSyncPhase =
  | 'online-check'
  | 'offline'
  | 'branch'
  | 'catalog'
  | 'products'
  | 'images'
  | 'extras'
  | 'history'
  | 'uploading'
  | 'done'

/** How far an installed terminal is with refreshing its data by itself. */
export interface BootSyncStatus {
  status: 'idle' | 'waiting' | 'syncing' | 'done' | 'error'
  message: string
  /** In milliseconds; 0 before the first run. */
  at: number
  /** In per cent. */
  progress?: number
  phase?: BootSyncPhase
}

const BEFORE_FIRST_RUN: BootSyncStatus = { status: 'idle', message: '', at: 0 }

export function readBootSyncStatus(): BootSyncStatus {
  try {
    const stored = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? 'null')
    if (stored?.status) return stored
  } catch {
    // As before the first run.
  }
  return BEFORE_FIRST_RUN
}

let clearing: ReturnType<typeof setTimeout> | undefined

/** With a delay the status returns to idle after it, unless another one has come by then. */
export function setBootSyncStatus(
  status: BootSyncStatus['status'],
  message: string,
  clearAfterMs = 0,
  extra: Pick<BootSyncStatus, 'progress' | 'phase'> = {},
): void {
  clearTimeout(clearing)
  const detail: BootSyncStatus = { status, message, at: Date.now(), ...extra }
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(detail))
  } catch {
    // Whoever listens on this page still hears of it.
  }
  window.dispatchEvent(new CustomEvent(STATUS_CHANGED, { detail }))
  if (clearAfterMs > 0) clearing = setTimeout(() => setBootSyncStatus('idle', ''), clearAfterMs)
}

/** Calls the listener after every change, also of another window, until the function that it gives is called. */
export function subscribeBootSyncStatus(listener: (status: BootSyncStatus) => void): () => void {
  const onChange = (event: Event) => listener((event as CustomEvent<BootSyncStatus>).detail)
  const onStorage = ({ key }: StorageEvent) => {
    if (key === STORAGE_KEY) listener(readBootSyncStatus())
  }
  window.addEventListener(STATUS_CHANGED, onChange)
  window.addEventListener('storage', onStorage)
  return () => {
    window.removeEventListener(STATUS_CHANGED, onChange)
    window.removeEventListener('storage', onStorage)
  }
}
