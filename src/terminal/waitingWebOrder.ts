/*
 * The queue of web orders leads to the till of the same tab, which asks the backend for the order itself: what it holds may
 * have changed since the queue was read.
 */

const WOO_ORDER_TO_LOAD_KEY = 'wooOrderToLoad'

export function queueWooOrderToLoad(wooOrderId: string): void {
  sessionStorage.setItem(WOO_ORDER_TO_LOAD_KEY, JSON.stringify({ wooOrderId }))
}

/** Null when none waits, undefined for what can't be read. Either way it is gone afterwards. */
export function takeQueuedWebOrder(): string | null | undefined {
  const stored = sessionStorage.getItem(WOO_ORDER_TO_LOAD_KEY)
  if (stored === null) return null
  sessionStorage.removeItem(WOO_ORDER_TO_LOAD_KEY)
  try {
    const { wooOrderId } = JSON.parse(stored) as { wooOrderId?: unknown }
    return typeof wooOrderId === 'string' ? wooOrderId : undefined
  } catch {
    return undefined
  }
}
