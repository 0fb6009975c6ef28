import { backendClient } from '../backendClient'
import { currentRoute } from '../shell/currentRoute'

/** What failed or was slow is all kept. Of the other calls one in a thousand stands for them all. */
const SLOW_MS = 800
const FAST_CALLS_A_SAMPLE = 1000
/** No page gives the backend less time than this for an answer. */
const LEAST_PATIENCE_MS = 3_000
/** A page that is left has gone by then, and its timers with it. */
const LEAVING_MS = 1_000
const FLUSH_AFTER_MS = 60_000
const BATCH_SIZE = 100
const NAME_LENGTH = 120

/** Timing these would make requests about requests, or tell how long a receipt is. */
const UNTIMED = /performance_metrics|\/auth\/v1\/health|\/cgi-bin\/epos\//

export interface PerformanceSample {
  metric_type: string
  name: string
  duration_ms: number
  status_code?: number
  success: boolean
  route?: string
}

/** How many calls the sample stands for, the way the figures read it. */
type KeptSample = PerformanceSample & { context: { one_in: number } }

const samples: KeptSample[] = []
let flushTimer: ReturnType<typeof setTimeout> | undefined
let installed = false

/** Times every request of the page. The request itself passes through untouched. */
export function installRequestTiming(): void {
  if (installed) return
  installed = true
  const request = window.fetch
  window.fetch = async (...args) => {
    const startedAt = performance.now()
    const [target] = args
    const address = target instanceof Request ? target.url : String(target)
    const finish = (status?: number, duration_ms = performance.now() - startedAt) => {
      if (UNTIMED.test(address)) return
      recordPerformanceSample({
        metric_type: 'api',
        name: nameOf(address),
        duration_ms,
        status_code: status,
        success: status !== undefined && status < 400,
      })
    }
    try {
      const response = await request(...args)
      finish(response.status)
      return response
    } catch (error) {
      const waited = performance.now() - startedAt
      // Somebody types on, and the page takes back its search; or he leaves it, which ends all its calls. Neither says
      // anything about the backend.
      const isTakenBack = error instanceof DOMException && error.name === 'AbortError'
      if (!isTakenBack || waited >= LEAST_PATIENCE_MS) setTimeout(finish, LEAVING_MS, undefined, waited)
      throw error
    }
  }
  window.addEventListener('pagehide', () => void flushPerformanceSamples())
}

/** Without the query: it may carry keys and names. */
function nameOf(address: string): string {
  let name = address
  try {
    const { host, pathname } = new URL(address, window.location.origin)
    name = host + pathname
  } catch {
    // An address that makes no sense is worth seeing as it was written.
  }
  return name.slice(0, NAME_LENGTH)
}

export function recordPerformanceSample(sample: PerformanceSample): void {
  const one_in = sample.success && sample.duration_ms < SLOW_MS ? FAST_CALLS_A_SAMPLE : 1
  if (Math.random() * one_in >= 1) return
  samples.push({ ...sample, context: { one_in } })
  if (samples.length >= BATCH_SIZE) void flushPerformanceSamples()
  else flushTimer ??= setTimeout(flushPerformanceSamples, FLUSH_AFTER_MS)
}

/** Sends what has gathered, when somebody is signed in. Samples that can't be sent are not worth keeping. */
export async function flushPerformanceSamples(): Promise<void> {
  clearTimeout(flushTimer)
  flushTimer = undefined
  const batch = samples.splice(0, BATCH_SIZE)
  if (batch.length === 0) return
  try {
    const { data } = await backendClient.auth.getSession()
    if (!data.session) {
      samples.length = 0
      return
    }
    const rows = batch.map((sample) => ({ ...sample, route: sample.route ?? currentRoute() }))
    await backendClient.from('performance_metrics').insert(rows)
  } catch {
    // Measuring must never be what a user notices.
  }
}
