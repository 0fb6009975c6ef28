import { probeConnectivity } from '@/core/connectivity/connectivity'

/** Lines hiccup. Only this many failed probes in a row, and no good one for the time below, are an outage. */
export const OFFLINE_FAILURE_THRESHOLD = 5
export const RECENT_SUCCESS_GRACE_MS = 5 * 60_000

const RETRY_AFTER_MS = 2_000

export const probeBackendReachable = (): Promise<boolean> =>
  probeConnectivity({ timeoutMs: 20_000, recentSuccessMs: 180_000 })

/** Tells a hiccup from an outage. The time is the page's own: a clock that is set back must not prolong anything. */
export class ConnectionJudge {
  failures = 0
  private lastSuccess = performance.now()

  constructor(private readonly probe: () => Promise<boolean> = probeBackendReachable) {}

  /** Whether the terminal counts as online now. */
  async check(): Promise<boolean> {
    if (!(await this.attempt()) && this.failures < OFFLINE_FAILURE_THRESHOLD) {
      await new Promise((resolve) => setTimeout(resolve, RETRY_AFTER_MS))
      await this.attempt({ counts: false })
    }
    return (
      this.failures < OFFLINE_FAILURE_THRESHOLD ||
      performance.now() - this.lastSuccess < RECENT_SUCCESS_GRACE_MS
    )
  }

  private async attempt({ counts = true } = {}): Promise<boolean> {
    const succeeded = await this.probe()
    if (succeeded) {
      this.failures = 0
      this.lastSuccess = performance.now()
    } else if (counts) this.failures++
    return succeeded
  }
}
