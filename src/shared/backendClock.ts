const STORAGE_KEY = 'tillora.clockError'

/** Clocks drift by seconds and a reply takes a few: correcting that would only shift times back and forth. */
const TOLERANCE_MS = 30_000

/** By how much the device's clock runs ahead, as last seen. */
function knownError(): number {
  try {
    return Number(localStorage.getItem(STORAGE_KEY)) || 0
  } catch {
    return 0
  }
}

/** Learns the time from a reply. The backend read its clock somewhere between the question and the answer. */
export function noteBackendTime(backendIso: string | null | undefined, askedAt: number): void {
  const backendMs = Date.parse(backendIso ?? '')
  if (Number.isNaN(backendMs)) return
  const least = askedAt - backendMs
  const most = Date.now() - backendMs
  const fits = (error: number) => error >= least - TOLERANCE_MS && error <= most + TOLERANCE_MS
  if (fits(knownError())) return
  const error = fits(0) ? 0 : Math.round((least + most) / 2)
  try {
    localStorage.setItem(STORAGE_KEY, String(error))
  } catch {
    // The next reply tells it again.
  }
}

/**
 * The time by the backend's clock, as near as this device knows it. Sales that are written online carry that clock,
 * so whatever is compared with them must too: on a till that runs two hours fast a cash-up would otherwise end the
 * window of sales that are yet to come.
 */
export const backendNow = (): Date => new Date(Date.now() - knownError())
