import { BACKEND_ANON_KEY, BACKEND_URL } from '../backendClient'

const PROBE_LIMIT_MS = 15_000
const RECENT_REPLY_MS = 180_000

/** Tells a lost line from a backend in trouble. */
export const PUBLIC_PROBE_URL: string =
  import.meta.env.VITE_CONNECTIVITY_PROBE_URL || 'https://www.gstatic.com/generate_204'

const BACKEND_PROBES = ['/auth/v1/health', '/rest/v1/', '/functions/v1/terminal-heartbeat']

/** What the service worker may answer from its caches, without any line to the outside. */
const CACHED_PATHS =
  /\/storage\/v1\/(object|render\/image)\/public\/|^\/assets\/|\.(js|css|woff2?|png|jpe?g|webp|gif|svg|avif)$/i

export interface ProbeOptions {
  /** The limit for each request. */
  timeoutMs?: number
  /** How old the last good reply may be to count. */
  recentSuccessMs?: number
}

declare global {
  interface Window {
    __lastNetworkOkAt?: number
    __networkTrackerInstalled?: boolean
  }
}

export function markNetworkOk(): void {
  if (typeof window === 'undefined') return
  window.__lastNetworkOkAt = Date.now()
  window.dispatchEvent(new Event('tillora:connectivity-ok'))
}

/** Notes every good reply that the page gets, so that a busy till never has to ask whether it is online. */
export function installNetworkTracker(): void {
  if (typeof window === 'undefined' || window.__networkTrackerInstalled) return
  window.__networkTrackerInstalled = true
  const request = window.fetch
  window.fetch = async (...args) => {
    const response = await request(...args)
    if (response.status < 500 && isFromOutside(args[0])) markNetworkOk()
    return response
  }
}

/** Printers and QZ Tray answer in the shop itself, with or without a line. */
function isFromOutside(target: RequestInfo | URL): boolean {
  const address = target instanceof Request ? target.url : String(target)
  const { origin, pathname } = new URL(address, window.location.href)
  return origin === new URL(BACKEND_URL).origin && !CACHED_PATHS.test(pathname)
}

export async function probeUrl(
  url: string,
  timeoutMs: number,
  headers?: HeadersInit,
  method = 'GET',
): Promise<boolean> {
  try {
    const response = await window.fetch(url, {
      method,
      headers,
      // Without headers of ours any address may be asked; that it answers is all there is to learn.
      mode: headers ? 'cors' : 'no-cors',
      cache: 'no-store',
      signal: AbortSignal.timeout(timeoutMs),
    })
    if (response.status >= 500) return false
    markNetworkOk()
    return true
  } catch {
    return false
  }
}

/** Whether the device has a line. The browser is believed only when it says no. */
export async function probeConnectivity({
  timeoutMs = PROBE_LIMIT_MS,
  recentSuccessMs = RECENT_REPLY_MS,
}: ProbeOptions = {}): Promise<boolean> {
  installNetworkTracker()
  if (!navigator.onLine) return false
  // A clock that was set back must not make an old reply look recent for hours.
  const lastOk = window.__lastNetworkOkAt
  if (lastOk !== undefined && Math.abs(Date.now() - lastOk) < recentSuccessMs) return true
  for (const path of BACKEND_PROBES) {
    if (await probeUrl(BACKEND_URL + path, timeoutMs, { apikey: BACKEND_ANON_KEY })) return true
  }
  return probeUrl(PUBLIC_PROBE_URL, Math.min(timeoutMs, PROBE_LIMIT_MS))
}
