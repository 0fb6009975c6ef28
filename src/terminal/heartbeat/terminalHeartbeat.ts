/*
 * Measures a terminal at intervals and reports the result to the backend. A timer starts each
 * beat; the beat gathers metrics, derives a status, adapts the pace to it and then decides whether
 * there is something to report. A critical status also raises a ticket. The class keeps ids, pace,
 * the run of healthy beats and the last reported status between beats, and start() must supply the
 * ids before a beat does anything.
 */
import { APP_VERSION, REFUND_FLOW_TAG } from '@/core/appVersion'
import { BACKEND_ANON_KEY, BACKEND_URL, backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { getShellBridge } from '@/core/shell/bridge'
import { getTerminalShellVersion } from '@/core/shell/platform'
import { backendNow } from '@/device/backendClock'
import { readSessionPart } from '@/device/posSessionCache'
import { getTerminalAuth } from '@/device/terminalAuth'
import { askForBranch, selectWithProxyFallback } from '@/device/terminalProxy'
import { isKiosk, readTerminalSession } from '@/device/terminalSession'
import { timeDocumentNumber } from '@/shared/ids'
import { hearCount } from '../catalogue/catalogueNews'
import { getSyncStatus, refreshPendingCount } from '../connectivity/connectivityMonitor'
import { getSyncStalenessMs } from '../connectivity/syncStaleness'

const START_INTERVAL_MS = 60_000
const LONGEST_INTERVAL_MS = 300_000
const WARNING_INTERVAL_MS = 30_000
const CRITICAL_INTERVAL_MS = 15_000
/** A healthy terminal says so every fifth time: at the slowest pace that is every 25 minutes. */
const HEALTHY_BEATS_A_REPORT = 5

const SLOW_MS = 2_000
const CRITICAL_MS = 5_000
/** A request that takes longer tells nothing more about the line. */
const LATENCY_LIMIT_MS = 20_000

export type TerminalStatus = 'healthy' | 'warning' | 'critical'

export interface TerminalMetrics {
  printer_status: 'ok' | 'error' | 'unknown'
  /** In milliseconds. */
  network_latency: number
  /**
   * By the backend's clock; null until recordSale has been called on this instance.
   */
  last_sale_at: string | null
  uptime_seconds: number
  /** Operations that wait on this device. */
  queue_depth: number
  last_sync_at: string | null
}

declare global {
  interface Window {
    /** Set by shells that bring the application with them. */
    __tillora_version?: string
  }
}

/** Tells the backend that a terminal is alive and how it fares: often in trouble, seldom when all is well. */
export class TerminalHeartbeat {
  private timer: ReturnType<typeof setTimeout> | undefined
  private running = false
  private terminalId: string | null = null
  private branchId: string | null = null
  private startTime = Date.now()
  private lastSaleAt: string | null = null
  private currentIntervalMs = START_INTERVAL_MS
  /**
   * Healthy beats in a row; trouble or a missing network sets it back to 0.
   */
  private consecutiveHealthy = 0
  /**
   * Null before the first report and after a lost one, which makes the next beat count as news.
   */
  private lastWrittenStatus: TerminalStatus | null = null

  start(terminalId: string, branchId: string, intervalMs = START_INTERVAL_MS): void {
    this.terminalId = terminalId
    this.branchId = branchId
    this.startTime = Date.now()
    // Online, the first wait has this length, because the first beat changes the pace only after
    // its measurements. Offline that beat doubles it at once, before scheduleNext reads it.
    this.currentIntervalMs = intervalMs
    this.running = true
    void this.sendHeartbeat()
    this.scheduleNext()
  }

  /** A beat under way ends, and no other follows. */
  stop(): void {
    // Clearing the timer is not enough: a beat already running checks this flag before it
    // schedules another.
    this.running = false
    clearTimeout(this.timer)
  }

  recordSale(): void {
    this.lastSaleAt = backendNow().toISOString()
  }

  /** Always reaches the backend: somebody there waits for this sign of life. */
  beatNow(): Promise<void> {
    return this.sendHeartbeat({ always: true })
  }

  private scheduleNext(): void {
    clearTimeout(this.timer)
    // A one-time timer, set anew after the beat has ended, so timed beats don't overlap and a
    // changed pace holds from the very next wait.
    this.timer = setTimeout(async () => {
      await this.sendHeartbeat()
      if (this.running) this.scheduleNext()
    }, this.currentIntervalMs)
  }

  async sendHeartbeat({ always = false } = {}): Promise<void> {
    if (!this.terminalId || !this.branchId) return
    if (!navigator.onLine) {
      // Ends the run of healthy beats, so the first healthy one after the network returns is
      // reported although the status may not have changed.
      this.consecutiveHealthy = 0
      // The short pace of a terminal in trouble is lifted to at least a minute: 15 s becomes 60,
      // then 120, 240 and 300.
      const slower = Math.max(2 * this.currentIntervalMs, START_INTERVAL_MS)
      this.currentIntervalMs = Math.min(slower, LONGEST_INTERVAL_MS)
      return
    }
    try {
      const metrics = await this.collectMetrics()
      const status = determineStatus(metrics)
      // Must come before the test for news, which relies on the count including this beat.
      this.adaptPace(status)
      // Three cases make news: a changed status, the first healthy beat of a run and every fifth
      // one. In trouble the count is 0, which 5 also divides, so each warning or critical beat is
      // reported too.
      const isNews =
        status !== this.lastWrittenStatus ||
        this.consecutiveHealthy === 1 ||
        this.consecutiveHealthy % HEALTHY_BEATS_A_REPORT === 0
      if (always || isNews) await this.report(metrics, status)
      // Tried even when the report was lost, because report() catches its own failure.
      if (status === 'critical') await this.createAlertTicket(metrics)
    } catch (error) {
      console.warn('Heartbeat failed:', error)
    }
  }

  private adaptPace(status: TerminalStatus): void {
    if (status !== 'healthy') {
      this.consecutiveHealthy = 0
      // Set outright, not step by step: a terminal at the five minute pace looks again after 15 or
      // 30 seconds.
      this.currentIntervalMs = status === 'critical' ? CRITICAL_INTERVAL_MS : WARNING_INTERVAL_MS
      return
    }
    this.consecutiveHealthy++
    // The first two healthy beats keep the pace. From 60 s the third makes it 120, the fourth 240
    // and the fifth 300, where it stays.
    if (this.consecutiveHealthy >= 3) {
      this.currentIntervalMs = Math.min(2 * this.currentIntervalMs, LONGEST_INTERVAL_MS)
    }
  }

  private async report(metrics: TerminalMetrics, status: TerminalStatus): Promise<void> {
    // A version set by the shell goes before the one built into the application.
    const app_version = window.__tillora_version || APP_VERSION
    const reply = await callServerFunction('terminal-heartbeat', {
      terminal_id: this.terminalId!,
      branch_id: this.branchId!,
      device_id: getTerminalAuth({ branchId: this.branchId, evenIfRefused: true })?.deviceId,
      app_version,
      metrics: {
        ...metrics,
        status,
        refund_flow: REFUND_FLOW_TAG,
        app_version,
        shell_version: getTerminalShellVersion(),
        is_desktop: Boolean(getShellBridge()?.isDesktop),
      },
    }).catch((error) => console.warn('Heartbeat failed:', error))
    // A failed call leaves reply undefined, as the catch returns nothing. A reply may also lack
    // the version, hence the test for the key.
    if (reply && 'catalogueVersion' in reply) hearCount(this.branchId!, reply.catalogueVersion)
    // The next beat takes the place of one that got lost: else a healthy terminal would be silent for almost an hour.
    this.lastWrittenStatus = reply ? status : null
  }

  async collectMetrics(): Promise<TerminalMetrics> {
    // Awaited by itself, before the other requests of this method, so that they don't add to the
    // measured time.
    const network_latency = await measureLatency()
    // Brings the count up to date that getSyncStatus() hands out below; without it queue_depth
    // could be old.
    await refreshPendingCount()
    // An age, not a moment. Subtracted from the backend's time it gives a moment free of the
    // device's clock error; null means that no sync is known.
    const sinceSync = getSyncStalenessMs()
    return {
      printer_status: await readPrinterStatus(this.branchId!),
      network_latency,
      last_sale_at: this.lastSaleAt,
      uptime_seconds: Math.round((Date.now() - this.startTime) / 1000),
      queue_depth: getSyncStatus().pendingSales,
      last_sync_at: sinceSync === null ? null : new Date(backendNow().getTime() - sinceSync).toISOString(),
    }
  }

  private async createAlertTicket(metrics: TerminalMetrics): Promise<void> {
    // Caught here, so a ticket that can't be raised leaves the beat and its timer unharmed.
    try {
      const { code, branch } = await this.names()
      const description = [
        `Automatic alert: Terminal "${code}" is in critical state.`,
        '',
        `Network latency: ${metrics.network_latency}ms`,
        `Printer: ${metrics.printer_status}`,
        `Uptime: ${Math.round(metrics.uptime_seconds / 60)} minutes`,
        `Branch: ${branch}`,
        `Time: ${new Date().toISOString()}`,
      ].join('\n')
      const ticketNumber = timeDocumentNumber('AUTO-TRM')
      const subject = `Terminal Alert: ${code} — ${branch}`
      // Told again with every beat: the backend counts the repeats in one ticket.
      await askForBranch('raise_alert_ticket', this.branchId!, getTerminalAuth({ branchId: this.branchId }), {
        terminalId: this.terminalId,
        ticketNumber,
        subject,
        description,
        priority: 'critical',
      })
    } catch (error) {
      console.warn('Failed to create terminal alert ticket:', error)
    }
  }

  private async names(): Promise<{ code: string; branch: string }> {
    // The backend's names come first. Without a row, what the device has stored is used, and
    // 'Unknown' after that, so an alert on a bad line still has a text.
    const { data } = await backendClient
      .from('terminals')
      .select('terminal_code, branches (name)')
      .eq('id', this.terminalId!)
      .maybeSingle()
    const session = readTerminalSession()
    // The stored session may belong to another terminal; its code is used just when the ids agree.
    const ownCode = session?.terminal_id === this.terminalId ? session?.terminal_code : null
    return {
      code: data?.terminal_code || ownCode || 'Unknown',
      branch: data?.branches?.name || readSessionPart('branch', this.branchId)?.name || 'Unknown',
    }
  }
}

/**
 * The limits themselves still belong to the milder side: 2000 ms is healthy, 2001 a warning, 5000
 * still a warning and 5001 critical. A printer in error makes a warning at most, and 'unknown'
 * changes nothing.
 */
export function determineStatus({ network_latency, printer_status }: TerminalMetrics): TerminalStatus {
  if (network_latency > CRITICAL_MS) return 'critical'
  return printer_status === 'error' || network_latency > SLOW_MS ? 'warning' : 'healthy'
}

/** A failed request counts with the time that it took. */
async function measureLatency(): Promise<number> {
  const start = performance.now()
  // The rejection is swallowed on purpose: a request that hangs ends at the limit, measures about
  // 20000 ms and so counts as critical.
  await fetch(`${BACKEND_URL}/auth/v1/health`, {
    headers: { apikey: BACKEND_ANON_KEY },
    cache: 'no-store',
    signal: AbortSignal.timeout(LATENCY_LIMIT_MS),
  }).catch(() => {})
  return Math.round(performance.now() - start)
}

async function readPrinterStatus(branchId: string): Promise<TerminalMetrics['printer_status']> {
  // It learns nothing of the branch's printers but where its own vouchers go.
  if (isKiosk()) return 'unknown'
  try {
    const rows = await selectWithProxyFallback('branch_printers', branchId, () =>
      backendClient.from('branch_printers').select().eq('branch_id', branchId).eq('is_active', true),
    )
    // Repeats the conditions of the query above, so that rows which came another way are held to
    // the same rule.
    const printers = rows.filter((printer) => printer.branch_id === branchId && printer.is_active)
    // No active printer is neither good nor bad. Otherwise a single one with a status other than
    // 'online' gives 'error', while a missing status counts as fine.
    if (printers.length === 0) return 'unknown'
    // When one was last heard of says nothing: a printer of a quiet shop prints nothing for hours.
    return printers.some(({ status }) => status && status !== 'online') ? 'error' : 'ok'
  } catch {
    // A failed reading says nothing about the printers and must not turn into a warning.
    return 'unknown'
  }
}

/**
 * Shared by all who import it, and with it the one timer, the ids and the count of beats.
 */
export const terminalHeartbeat = new TerminalHeartbeat()
