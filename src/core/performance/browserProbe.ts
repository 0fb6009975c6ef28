export interface BrowserProbe {
  isEdge: boolean
  isEdgeChromium: boolean
  trackingPreventionLevel: 'unknown'
  enhancedSecurity: false
  inPrivate: boolean
  serviceWorkerReady: boolean
  thirdPartyCookiesBlocked: boolean
}

type RequestFileSystem = (type: number, bytes: number, granted: () => void, refused: () => void) => void

let probe: BrowserProbe | null = null

/** What in this browser may keep people from signing in. Found out once for each page. */
export function probeBrowser(): BrowserProbe {
  if (probe) return probe
  const isEdge = /Edg\//i.test(navigator.userAgent)
  probe = {
    isEdge,
    isEdgeChromium: isEdge && /Chrome/i.test(navigator.userAgent),
    trackingPreventionLevel: 'unknown',
    enhancedSecurity: false,
    inPrivate: false,
    serviceWorkerReady: 'serviceWorker' in navigator,
    thirdPartyCookiesBlocked: areCookiesBlocked(),
  }
  lookForPrivateWindow(probe)
  return probe
}

function areCookiesBlocked(): boolean {
  const name = `_tq_edge_cookie_test_${Date.now()}`
  try {
    // Gone by itself: a screen that reloads for months would fill its requests with these, until servers refuse.
    // biome-ignore lint/suspicious/noDocumentCookie: the newer interface is missing in the browsers in question
    document.cookie = `${name}=1; SameSite=None; Secure; Max-Age=10`
    return !document.cookie.includes(name)
  } catch {
    return true
  }
}

/** Private windows refuse even a hundred bytes of temporary files. The answer comes later than the probe. */
function lookForPrivateWindow(found: BrowserProbe): void {
  const request = (window as { webkitRequestFileSystem?: RequestFileSystem }).webkitRequestFileSystem
  const refused = () => {
    found.inPrivate = true
  }
  try {
    request?.call(window, 0, 100, () => {}, refused)
  } catch {
    refused()
  }
}

export function logEdgeCompat(tag: string, detail: unknown = ''): void {
  const found = probeBrowser()
  if (found.isEdge) console.warn('[EdgeCompat]', tag, detail, found)
}
