import { getPublicOrigin } from '@/auth/publicOrigin'
import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { BACKEND_ANON_KEY, BACKEND_URL } from '@/core/backendClient'
import { PUBLIC_PROBE_URL } from '@/core/connectivity/connectivity'
import { type ProbeResult, probeEndpoint } from '../device/backendProbes'

/** Longer than any reply that a till would wait for: what fails here is not merely slow. */
const PROBE_LIMIT_MS = 15_000

interface Endpoint {
  name: string
  address: string
  description: string
  headers?: HeadersInit
}

const key = { apikey: BACKEND_ANON_KEY }

/** From the open internet to the backend's own services, so that the first one that fails names the layer. */
export const CONNECTIVITY_ENDPOINTS: readonly Endpoint[] = [
  {
    name: 'Internet (Google 204)',
    address: PUBLIC_PROBE_URL,
    description: 'Basic internet reachability',
  },
  {
    name: 'Cloudflare DNS',
    address: import.meta.env.VITE_CDN_TRACE_URL || 'https://www.cloudflare.com/cdn-cgi/trace',
    description: 'DNS / CDN edge reachability',
  },
  { name: 'Tillora site', address: `${getPublicOrigin()}/robots.txt`, description: 'Main app domain' },
  {
    name: 'Backend Auth',
    address: `${BACKEND_URL}/auth/v1/health`,
    description: 'Backend auth health (POS sign-in)',
    headers: key,
  },
  {
    name: 'Backend REST',
    address: `${BACKEND_URL}/rest/v1/`,
    description: 'Backend data API (sales, products)',
    headers: key,
  },
]

/** By the endpoint's name; one whose turn hasn't come is missing. */
export type ConnectivityResults = Record<string, ProbeResult | 'pending'>

/** One after the other, so that a slow line is not blamed on what was asked last. */
export async function runConnectivityDiagnostic(
  onChange: (results: ConnectivityResults) => void,
): Promise<void> {
  let results: ConnectivityResults = {}
  const note = (name: string, result: ProbeResult | 'pending') => {
    results = { ...results, [name]: result }
    onChange(results)
  }
  onChange(results)
  for (const { name, address, headers } of CONNECTIVITY_ENDPOINTS) {
    note(name, 'pending')
    const result = await probeEndpoint(address, headers, PROBE_LIMIT_MS)
    note(name, result)
    const [end, level] = result.ok ? (['OK', 'success'] as const) : (['FAILED', 'error'] as const)
    logTerminalActivity('connectivity', `${name} diagnostic ${end}`, result, level)
  }
}

export function outcomeText({ ok, status, error, ms }: ProbeResult): string {
  // Strangers don't let a page read the status of their answer.
  const answer = ok ? status || null : (error ?? `HTTP ${status}`)
  return [ok ? 'OK' : 'FAIL', answer, `${ms}ms`].filter((part) => part !== null).join(' · ')
}
