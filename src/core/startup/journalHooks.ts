import { safeAddress } from '../errors/safeAddress'
import { getShellBridge } from '../shell/bridge'

const STACK_LENGTH = 1500
const DETAIL_LENGTH = 2000

/** The Windows shell's journal outlives a page that never comes up, so a dead till can still tell why. */
export function installJournalHooks(): void {
  window.addEventListener('error', ({ message, filename, lineno, colno, error }) =>
    append('window-error', { message, filename, lineno, colno, stack: stackOf(error) }),
  )
  window.addEventListener('unhandledrejection', ({ reason }) =>
    append('unhandled-rejection', {
      reason: typeof reason === 'string' ? reason : (reason?.message ?? 'unknown'),
      stack: stackOf(reason),
    }),
  )
  append('renderer-boot', { url: window.location.href, ua: navigator.userAgent })
}

const stackOf = (error: unknown): string | undefined =>
  error instanceof Error ? error.stack?.slice(0, STACK_LENGTH) : undefined

function append(kind: string, facts: Record<string, unknown>): void {
  const detail = JSON.stringify(facts, (_, value) => (typeof value === 'string' ? safeAddress(value) : value))
  const entry = { ts: new Date().toISOString(), kind, detail: detail.slice(0, DETAIL_LENGTH) }
  try {
    getShellBridge()
      ?.journal?.append?.(entry)
      .catch(() => {})
  } catch {
    // The error itself has gone to the error reporter.
  }
}
