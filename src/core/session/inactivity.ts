const MINUTE = 60_000
const WARNING_MS = 2 * MINUTE

/** `rearmMs`: activity is noted only this often, for a moving mouse would otherwise do nothing but set timers. */
export const WEB_LIMITS = { limitMs: 30 * MINUTE, rearmMs: 30_000 }
export const TERMINAL_LIMITS = { limitMs: 120 * MINUTE, rearmMs: 60_000 }
/** A kitchen looks at its screen and may touch it never. It has quiet afternoons, and must be there in the morning. */
export const KITCHEN_LIMITS = { ...TERMINAL_LIMITS, limitMs: 16 * 60 * MINUTE }
/** The staff sign in at the till itself. Its activity still counts for the tabs beside it. */
export const TRUSTED_TERMINAL_LIMITS = { ...TERMINAL_LIMITS, limitMs: Number.POSITIVE_INFINITY }

const TERMINAL_ROUTES = ['/pos', '/kitchen', '/kds', '/customer-display', '/terminal-login']
const ACTIVITY_EVENTS = ['mousedown', 'keydown', 'touchstart', 'scroll', 'mousemove']

/** Shared by all tabs, for they share the session: a forgotten one must not sign out who works in another. */
const ACTIVITY_KEY = 'tillora.lastActivityAt'

export const isTerminalRoute = (route: string): boolean =>
  TERMINAL_ROUTES.some((terminalRoute) => route.startsWith(terminalRoute))

export const isKitchenRoute = (route: string): boolean => route.startsWith('/kitchen')

/** For what happens at a screen that nobody touches, and still tells that it is in use. */
export const noteActivity = (): void => localStorage.setItem(ACTIVITY_KEY, String(Date.now()))

export interface InactivityActions {
  warn: () => void
  expire: () => void
}

/** Watches this device's users until it is stopped, or until nobody has touched it for the limit. */
export function watchInactivity(
  { limitMs, rearmMs }: { limitMs: number; rearmMs: number },
  { warn, expire }: InactivityActions,
): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let notedAt = 0
  let warned = false

  // Never negative: a clock that was set back would otherwise make timers longer than they can be.
  const idleMs = () => Math.max(0, Date.now() - Math.max(notedAt, Number(localStorage.getItem(ACTIVITY_KEY))))

  function stop(): void {
    clearTimeout(timer)
    for (const event of ACTIVITY_EVENTS) window.removeEventListener(event, onActivity, true)
  }

  function check(): void {
    clearTimeout(timer)
    if (limitMs === Number.POSITIVE_INFINITY) return
    const idle = idleMs()
    if (idle >= limitMs) {
      stop()
      expire()
      return
    }
    const untilWarning = limitMs - WARNING_MS - idle
    if (untilWarning > 0) warned = false
    else if (!warned) {
      warned = true
      warn()
    }
    timer = setTimeout(check, untilWarning > 0 ? untilWarning : limitMs - idle)
  }

  function begin(): void {
    notedAt = Date.now()
    noteActivity()
    check()
  }

  function onActivity(): void {
    // Timers stand still while a computer sleeps: the first touch in the morning finds the limit long past.
    if (idleMs() >= limitMs) check()
    else if (Date.now() - notedAt > rearmMs) begin()
  }

  for (const event of ACTIVITY_EVENTS) {
    window.addEventListener(event, onActivity, { capture: true, passive: true })
  }
  begin()
  return stop
}
