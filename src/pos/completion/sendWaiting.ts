import { drainAll } from '@/terminal/queue/drainAll'

/** Long enough for a line that hiccups, short enough that a cash-up an hour later misses nothing. */
const SEND_AFTER_MS = 15_000

let timer: ReturnType<typeof setTimeout> | undefined

/**
 * Sends what waits in a moment, and again as long as something fails. The terminal uploads by itself only after an
 * outage, and one lost answer is none.
 */
export function sendWaitingSoon(): void {
  if (timer !== undefined) return
  timer = setTimeout(async () => {
    timer = undefined
    const report = await drainAll().catch((error) => {
      console.warn('[POS] waiting sales not sent:', error)
      return null
    })
    if (!report || (report.online && report.sales.failed > 0)) sendWaitingSoon()
  }, SEND_AFTER_MS)
}
