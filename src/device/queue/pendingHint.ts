const STORAGE_KEY = 'tillora.offline.pendingHint'

/** Lets screens that don't open the store know that something may be waiting. Only the store itself can tell. */
export function mayBePending(): boolean {
  try {
    return localStorage.getItem(STORAGE_KEY) === '1'
  } catch {
    return true
  }
}

export function notePending(isPending = true): void {
  try {
    if (isPending) localStorage.setItem(STORAGE_KEY, '1')
    else localStorage.removeItem(STORAGE_KEY)
  } catch {
    // The next change sets it right.
  }
}
