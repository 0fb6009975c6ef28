import type { DesktopUpdateState } from './bridge'

/** Its file is damaged, so the old program stays. */
export const BROKEN_VERSION = '1.0.149'
const FIRST_VERSION = '1.0.152'

const STATE_KEY = 'shellStandIn.updater'
const SECOND_MS = 1000
const INSTALLING_MS = 3000

interface Order {
  id: string
  targetVersion: string
  countdownSeconds: number
}

interface Report {
  /** A repeat after a lost answer is known by it. */
  id: string
  forceUpdateId: string
  phase: string
  status: 'started' | 'success' | 'failed'
  fromVersion: string
  toVersion: string
  detail?: string
}

/** Survives the program's end, as a file would. */
interface Kept {
  version: string
  untold: Report[]
}

const readKept = (): Kept => ({
  version: FIRST_VERSION,
  untold: [],
  ...JSON.parse(localStorage.getItem(STATE_KEY) ?? '{}'),
})
const keep = (changes: Partial<Kept>) =>
  localStorage.setItem(STATE_KEY, JSON.stringify({ ...readKept(), ...changes }))

export const installedVersion = (): string => readKept().version

interface Surroundings {
  /** What the page has left in the shell's store: the updater speaks in the name of its terminal. */
  readStore: () => Record<string, string>
  isSelling: () => boolean
  raise: (state: Partial<DesktopUpdateState>) => void
  restart: () => void
  /** What the cashier reads until then; null when nothing is coming any more. */
  warn: (text: string | null) => void
  wait?: (ms: number) => Promise<unknown>
}

const sleep = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/**
 * The updater of the Windows shell: asks what is ordered for its terminal, warns the cashier, installs between two customers and
 * tells how it went. Without a line the till goes on with what it has.
 */
export function createUpdater({ readStore, isSelling, raise, restart, warn, wait = sleep }: Surroundings) {
  let isBusy = false

  async function ask(action: string, fields: object): Promise<{ ok?: boolean; update?: Order | null }> {
    const { terminalId, deviceId } = JSON.parse(readStore().terminal_device_trust ?? '{}')
    if (!terminalId) return {}
    const key = import.meta.env.VITE_BACKEND_ANON_KEY || 'tillora-local'
    const backend = import.meta.env.VITE_BACKEND_URL || window.location.origin
    try {
      const response = await fetch(`${backend}/functions/v1/sync-terminal-data`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', apikey: key, Authorization: `Bearer ${key}` },
        body: JSON.stringify({ action, terminalAuth: { terminalId, deviceId }, ...fields }),
      })
      return await response.json()
    } catch {
      return {}
    }
  }

  const readOrder = async () =>
    (await ask('due_desktop_update', { version: installedVersion() })).update ?? null

  /** In the order in which it happened. */
  async function tellAll(): Promise<boolean> {
    for (const report of readKept().untold) {
      const { ok } = await ask('report_desktop_update', report)
      if (!ok) return false
      keep({ untold: readKept().untold.filter(({ id }) => id !== report.id) })
    }
    return true
  }

  function tell(report: Omit<Report, 'id'>): Promise<boolean> {
    keep({ untold: [...readKept().untold, { id: crypto.randomUUID(), ...report }] })
    return tellAll()
  }

  /** False once the order is cancelled, or there is no line to load the program over. */
  async function isFreeFor(order: Order): Promise<boolean> {
    for (let left = order.countdownSeconds; left > 0; left--) {
      warn(
        `Tillora v${order.targetVersion} is installed in ${Math.floor(left / 60)}:${`${left % 60}`.padStart(2, '0')}`,
      )
      await wait(SECOND_MS)
    }
    let current: Order | null
    do {
      warn(`Tillora v${order.targetVersion} is installed after this sale`)
      while (isSelling()) await wait(SECOND_MS)
      current = await readOrder()
    } while (isSelling())
    return current?.id === order.id
  }

  async function install({ id, targetVersion }: Order): Promise<void> {
    warn(null)
    const fromVersion = installedVersion()
    const step = { forceUpdateId: id, fromVersion, toVersion: targetVersion }
    raise({
      version: targetVersion,
      installing: true,
      phase: 'installing',
      statusText: 'Replacing the program',
    })
    await tell({ ...step, phase: 'installing', status: 'started' })
    await wait(INSTALLING_MS)
    if (targetVersion === BROKEN_VERSION) {
      const detail = `The file of v${targetVersion} is damaged. v${fromVersion} stays.`
      raise({ installing: false, phase: 'error', error: detail })
      await tell({ ...step, phase: 'error', status: 'failed', detail })
      return
    }
    keep({ version: targetVersion })
    await tell({ ...step, phase: 'complete', status: 'success' })
    restart()
  }

  return {
    /** What the shell does every minute. */
    async look(): Promise<void> {
      if (isBusy) return
      isBusy = true
      try {
        // Who hasn't told how the last one ended would be sent through it again.
        const order = (await tellAll()) && (await readOrder())
        if (order && (await isFreeFor(order))) await install(order)
      } finally {
        warn(null)
        isBusy = false
      }
    },
  }
}

const WARNING_ID = 'shell-stand-in-warning'
const WARNING_STYLE =
  'position:fixed;top:0;left:50%;translate:-50%;z-index:1000;padding:4px 16px;background:#7a4b00;color:#fff;font:14px sans-serif;pointer-events:none'

/** A window of the shell's own, over the page and out of the way of fingers. */
export function showWarning(text: string | null): void {
  document.getElementById(WARNING_ID)?.remove()
  if (text === null) return
  const warning = document.createElement('p')
  Object.assign(warning, { id: WARNING_ID, role: 'status', textContent: text })
  warning.style.cssText = WARNING_STYLE
  document.body.append(warning)
}
