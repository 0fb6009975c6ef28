const STORAGE_KEY = 'tillora.bootSync.status'

/** How far an installed terminal is with refreshing its data by itself. */
export interface BootSyncStatus {
  status: 'idle' | 'waiting' | 'syncing' | 'done' | 'error'
  message: string
  /** In milliseconds; 0 before the first run. */
  at: number
  /** In per cent. */
  progress?: number
}

export function readBootSyncStatus(): BootSyncStatus {
  try {
    const stored = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? 'null')
    if (stored?.status) return stored
  } catch {
    // As before the first run.
  }
  return { status: 'idle', message: '', at: 0 }
}
