/*
 * Finds out why the page can't reach QZ Tray on this device and turns that into advice. A run
 * first settles whether the browser lets the page reach local programs, then probes the secure and
 * the plain port at the same time, and last picks a verdict from the two statuses. Failures become
 * statuses rather than errors, so callers get a full result to show.
 */
import { isLoopbackBlocked, isQzListening } from './loopbackAccess'
import { QZ_LOCAL_PAGE } from './qzAddresses'

export const QZ_PROBE_TIMEOUT_MS = 4000

type Protocol = 'wss' | 'ws'

/**
 * The keys are also the type of a status, so a new one here becomes a valid status, and adviceFor
 * gives it the default advice until it has a case of its own.
 */
const DETAILS = {
  open: 'Connection succeeded — QZ Tray is reachable on this endpoint.',
  cert_untrusted:
    "Secure WebSocket failed. This is almost always because QZ Tray's self-signed localhost certificate is not trusted by the browser. Visit https://localhost:8181 once and accept the security warning, then retry.",
  refused: 'Connection refused or closed before opening.',
  timeout: `No response within ${QZ_PROBE_TIMEOUT_MS}ms — QZ Tray may not be running or a firewall is blocking the port.`,
  error: 'Failed to construct WebSocket.',
  blocked_mixed_content: 'Browser blocks ws:// connections from an https:// page (mixed content).',
  permission_denied: 'The browser does not let this site reach other apps on this device.',
}

export type QzProbeStatus = keyof typeof DETAILS

export interface QzProbe {
  endpoint: string
  protocol: Protocol
  port: number
  status: QzProbeStatus
  durationMs: number
  detail: string
}

/**
 * Only the advice on an untrusted certificate sets fixUrl.
 */
interface Advice {
  verdict: string
  suggestedFix: string
  /** To be opened in a tab of its own. */
  fixUrl?: string
}

export interface QzDiagnostics extends Advice {
  /** Such as "https:". */
  pageProtocol: string
  /** The secure endpoint, then the plain one. */
  probes: [QzProbe, QzProbe]
}

/**
 * Without a location the page counts as secure, so the plain port isn't tried.
 */
const pageProtocol = () => (typeof location === 'undefined' ? 'https:' : location.protocol)

/** Never fails, and ends within the limit. */
export function probeQzEndpoint(endpoint: string, protocol: Protocol, port: number): Promise<QzProbe> {
  const startedAt = performance.now()
  // Measures the time up to this call, so call it when the outcome is known. An undefined detail
  // falls back to the text for the status.
  const probe = (status: QzProbeStatus, detail = DETAILS[status]): QzProbe => {
    const durationMs = Math.round(performance.now() - startedAt)
    return { endpoint, protocol, port, status, durationMs, detail }
  }
  // Answered without opening a socket, since a secure page would be refused this one anyway.
  if (protocol === 'ws' && pageProtocol() === 'https:') return Promise.resolve(probe('blocked_mixed_content'))

  // The plain port is asked before the socket opens, so that both waits run side by side within
  // the same limit.
  return new Promise((resolve) => {
    // To the page a certificate that isn't trusted looks the same as a port where nobody is.
    const listening = protocol === 'wss' ? isQzListening(QZ_PROBE_TIMEOUT_MS) : null
    let socket: WebSocket
    try {
      socket = new WebSocket(endpoint)
    } catch (error) {
      // An empty message becomes undefined, which brings in the default detail.
      resolve(probe('error', (error as Error).message || undefined))
      return
    }
    // May run more than once, for instance when closing a socket that never opened raises an error
    // event. Only the first resolve counts.
    const end = (status: QzProbeStatus) => {
      clearTimeout(timer)
      resolve(probe(status))
      socket.close()
    }
    const timer = setTimeout(() => end('timeout'), QZ_PROBE_TIMEOUT_MS)
    socket.onopen = () => end('open')
    // The timer goes on while this waits, so a slow answer can still end as a timeout. For the
    // plain protocol `listening` is null, which makes every error "refused".
    socket.onerror = async () => end((await listening) ? 'cert_untrusted' : 'refused')
  })
}

/** Says why QZ Tray can't be reached, and what to do. Never fails. */
export async function runQzDiagnostics(): Promise<QzDiagnostics> {
  // Has to come before the probes: a person may need longer to answer the browser than the 4000 ms
  // a probe has.
  const isBlocked = await isLoopbackBlocked()
  // When blocked, no socket is opened, and both endpoints report the refusal with a duration of 0.
  const ask = async (protocol: Protocol, port: number): Promise<QzProbe> => {
    const endpoint = `${protocol}://localhost:${port}`
    if (!isBlocked) return probeQzEndpoint(endpoint, protocol, port)
    const status = 'permission_denied'
    return { endpoint, protocol, port, status, durationMs: 0, detail: DETAILS[status] }
  }
  // Side by side, two timeouts take about 4000 ms instead of 8000. The order has to stay, as
  // adviceFor takes the secure status first.
  const probes = await Promise.all([ask('wss', 8181), ask('ws', 8182)])
  return { pageProtocol: pageProtocol(), probes, ...adviceFor(probes[0].status, probes[1].status) }
}

/**
 * An open secure port settles it, whatever the plain one says. An open plain port comes next, and
 * can't occur on an https page, where that probe is skipped.
 */
function adviceFor(secure: QzProbeStatus, plain: QzProbeStatus): Advice {
  if (secure === 'open') {
    return {
      verdict: 'QZ Tray is reachable over the secure channel (wss://localhost:8181).',
      suggestedFix:
        'No fix needed for connectivity. If printers still don\'t list, click "Allow" on the QZ Tray desktop popup the next time you scan.',
    }
  }
  if (plain === 'open') {
    return {
      verdict: 'QZ Tray is reachable on the insecure channel only (ws://localhost:8182).',
      suggestedFix:
        'You are likely on an HTTP page or QZ Tray is older than 2.2. Upgrade QZ Tray to 2.2+ for secure connections from HTTPS sites.',
    }
  }
  // With neither port open, the secure status alone decides: "refused" there gives the same advice
  // whether the plain port was refused, timed out or was skipped.
  switch (secure) {
    case 'permission_denied':
      return {
        verdict: 'The browser keeps this site from reaching QZ Tray.',
        suggestedFix:
          'If the browser is asking whether this site may access other apps on this device, click "Allow". Otherwise click the icon left of the address, switch on "Apps on device" and run the diagnostics again.',
      }
    case 'cert_untrusted':
      return {
        verdict:
          'QZ Tray is likely running, but the browser is rejecting its self-signed localhost certificate, so the secure WebSocket cannot open.',
        suggestedFix:
          'Open https://localhost:8181 in a new tab, click Advanced → Proceed to localhost (unsafe), then come back and scan again. The fallback ws://localhost:8182 is also blocked because this page is HTTPS (mixed content).',
        fixUrl: QZ_LOCAL_PAGE,
      }
    case 'refused':
      // Some browsers let a secure page ask nobody but the secure port, so the certificate may be at fault after all.
      return {
        verdict: 'No response from QZ Tray on either port.',
        suggestedFix:
          'QZ Tray is probably not running. Start QZ Tray (look for the icon in your system tray / menu bar). If it is running, open https://localhost:8181 in a new tab, accept the security warning, then come back and scan again.',
      }
    case 'timeout':
      return {
        verdict: 'No response from QZ Tray on either port.',
        suggestedFix:
          'QZ Tray is probably not running. Start QZ Tray (look for the icon in your system tray / menu bar). If it is running, check that no firewall is blocking ports 8181/8182 on localhost.',
      }
    // Reached by "error", when the browser threw on creating the secure socket.
    default:
      return {
        verdict: 'Could not establish a connection on either QZ Tray endpoint.',
        suggestedFix:
          'Confirm QZ Tray is installed and running, that you are on QZ Tray 2.2+, and that no antivirus / firewall is blocking ports 8181 and 8182 on localhost. Also try Chrome or Edge — some hardened browsers block all localhost WebSockets from HTTPS.',
      }
  }
}
