const STORAGE_KEY = 'tillora.offline.pendingHint'

/** Lets screens that don't open the store know that a sale may be waiting. Only the queue itself can tell. */
export function notePending(isPending = true): void {
  try {
    if (isPending) localStorage.setItem(STORAGE_KEY, '1')
    else localStorage.removeItem(STORAGE_KEY)
  } catch {
    // The next change sets it right.
  }
}
