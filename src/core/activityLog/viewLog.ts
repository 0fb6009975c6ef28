/*
 * Whatever tells the cashier of a failed print offers the log with it, and knows nothing of the screen that shows it.
 */

let open: (() => void) | null = null

/** Called by the screen that can show the log. Returns what ends it. */
export function offerLog(onOpen: () => void): () => void {
  open = onOpen
  return () => {
    if (open === onOpen) open = null
  }
}

/** For a message; undefined where nobody shows the log. */
export const viewLogAction = () => (open ? { label: 'View Log', onClick: () => open?.() } : undefined)
