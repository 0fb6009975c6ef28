import { BACKEND_ANON_KEY, BACKEND_URL } from '@/core/backendClient'
import { PUBLIC_PROBE_URL } from '@/core/connectivity/connectivity'

const PROBE_LIMIT_MS = 12_000

export interface ProbeResult {
  /** A server answered and is not in trouble; what it thinks of the request doesn't matter. */
  ok: boolean
  status?: number
  ms: number
  error?: string
}

/** Null until its turn comes. */
export type ProbeState = ProbeResult | 'pending' | null

export interface DesktopProbeResults {
  internet: ProbeState
  backendAuth: ProbeState
  backendData: ProbeState
}

export async function probeEndpoint(
  url: string,
  headers?: HeadersInit,
  timeoutMs = PROBE_LIMIT_MS,
): Promise<ProbeResult> {
  const start = performance.now()
  const elapsed = () => Math.round(performance.now() - start)
  try {
    const { status } = await fetch(url, {
      headers,
      // Strangers let no page read their answer. That there is one tells enough; its status reads 0.
      mode: headers ? 'cors' : 'no-cors',
      cache: 'no-store',
      signal: AbortSignal.timeout(timeoutMs),
    })
    return { ok: status < 500, status, ms: elapsed() }
  } catch (error) {
    return { ok: false, ms: elapsed(), error: (error as Error).message || 'Network error' }
  }
}

const probeBackend = (path: string) => probeEndpoint(BACKEND_URL + path, { apikey: BACKEND_ANON_KEY })

/** One after the other, so that a slow line is not blamed on the backend. */
export async function probeAll(
  onChange: (probes: DesktopProbeResults) => void,
): Promise<DesktopProbeResults> {
  const probes: DesktopProbeResults = { internet: null, backendAuth: null, backendData: null }
  const run = async (name: keyof DesktopProbeResults, probe: () => Promise<ProbeResult>) => {
    probes[name] = 'pending'
    onChange({ ...probes })
    probes[name] = await probe()
    onChange({ ...probes })
  }
  await run('internet', () => probeEndpoint(PUBLIC_PROBE_URL))
  await run('backendAuth', () => probeBackend('/auth/v1/health'))
  await run('backendData', () => probeBackend('/rest/v1/'))
  return probes
}
