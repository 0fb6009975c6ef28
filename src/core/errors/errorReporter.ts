/*
 * Collects failures from callers, the window, the console and `fetch`, and sends them to the
 * backend's `log-error` function. All of them go through `logError`, which drops a report while
 * offline, during another send, or when it repeats or comes in a burst. `send` then cleans the
 * texts, adds the page's details and falls back to a plain request if the client reports an error.
 * The state lives in this module, so the limits hold per loaded page. Installing the hooks keeps
 * the original `console.error` and `fetch`, which the reporter uses for its own output and
 * fallback.
 */
import { jsonOf } from '@/shared/jsonOf'
import { withTimeout } from '@/shared/withTimeout'
import { BACKEND_ANON_KEY, BACKEND_URL, backendClient } from '../backendClient'
import type { FunctionInput } from '../serverFunctions'
import {
  isBenign,
  isConsoleNoise,
  isInjectedScriptError,
  isNetworkFailure,
  isUnreportedAddress,
} from './ignoredErrors'
import { safeAddress } from './safeAddress'

/**
 * The same type and message passes again after 30 seconds: a repeat at 29,999 ms is dropped, one
 * at 30,000 ms is not.
 */
const REPEAT_WINDOW_MS = 30_000
const REMEMBERED_KEYS = 100
const BURST_WINDOW_MS = 60_000
/**
 * With 20 reports accepted within a minute, the next is refused until the oldest is more than 60
 * seconds old.
 */
const BURST_LIMIT = 20
/** No other report leaves while one is being sent, so one that hangs must not silence the page for good. */
const SEND_LIMIT_MS = 20_000

const CONSOLE_TEXT_LENGTH = 2000
const ADDRESS_LENGTH = 500

export type Severity = 'medium' | 'high' | 'critical'
export type ErrorContext = Record<string, unknown>

export interface ErrorReport {
  errorType: string
  errorMessage: string
  stackTrace?: string
  context?: ErrorContext
  severity?: Severity
  userEmail?: string
}

type ErrorLogRecord = FunctionInput<'log-error'>

/**
 * Also breaks the loop in which a failing send, seen by the wrapped `fetch` or console, would
 * report itself.
 */
let sending = false
const acceptedAt = new Map<string, number>()
const recentReports: number[] = []
/**
 * Unset until the hooks are installed; before that, a failed send leaves no trace in the console.
 */
let consoleError: typeof console.error | undefined
let pageFetch: typeof window.fetch | undefined

/** Sends a failure to the platform's operator, or drops it: no caller ever waits for its success. */
export async function logError(report: ErrorReport): Promise<void> {
  // `isAccepted` comes last because it records what it is asked about: a report dropped for the
  // first two reasons must not block its own repeat. Nothing is awaited before `sending` is set,
  // so two calls cannot both get through.
  if (sending || !navigator.onLine || !isAccepted(report)) return
  sending = true
  try {
    await withTimeout(send(report), SEND_LIMIT_MS, 'log-error')
  } catch (error) {
    consoleError?.('Failed to log error to database:', error)
    consoleError?.('Original error:', report.errorType, report.errorMessage, report.severity)
  } finally {
    sending = false
  }
}

function isAccepted({ errorType, errorMessage }: ErrorReport): boolean {
  const now = Date.now()
  const key = `${errorType}:${errorMessage}`
  // A key not seen before counts as infinitely old and passes.
  if (now - (acceptedAt.get(key) ?? Number.NEGATIVE_INFINITY) < REPEAT_WINDOW_MS) return false
  acceptedAt.set(key, now)
  // The size starts a clean-up and is no cap: keys still inside their window stay, even beyond
  // 100.
  if (acceptedAt.size > REMEMBERED_KEYS) {
    for (const [known, at] of acceptedAt) if (now - at > REPEAT_WINDOW_MS) acceptedAt.delete(known)
  }
  // Times are added at the end, so the oldest is in front and the loop can stop at the first
  // recent one.
  while (recentReports.length && now - recentReports[0]! > BURST_WINDOW_MS) recentReports.shift()
  if (recentReports.length >= BURST_LIMIT) return false
  recentReports.push(now)
  return true
}

async function send(report: ErrorReport): Promise<void> {
  const { errorType, stackTrace, severity = 'medium' } = report
  // Cleaned before `url` is copied below, so `failed_url` is the cleaned text too.
  const context = withoutSecrets(report.context ?? {})
  const shared = {
    error_type: errorType,
    error_message: safeAddress(report.errorMessage),
    stack_trace: stackTrace && safeAddress(stackTrace),
    severity,
    user_email: report.userEmail ?? (await signedInEmail()),
  }
  const { href, pathname, search } = window.location
  // The page's own address takes the name `url`, so an address from the context moves to
  // `failed_url` first. A failed request to `/a` made on page `/b` gives `failed_url` `/a` and a
  // `url` ending in `/b`.
  const record: ErrorLogRecord = {
    ...shared,
    context: {
      ...context,
      ...(context.url ? { failed_url: context.url } : {}),
      timestamp: new Date().toISOString(),
      userAgent: navigator.userAgent,
      url: safeAddress(href),
      route: safeAddress(pathname + search),
    },
  }
  const { error } = await backendClient.functions.invoke('log-error', { body: record })
  if (error) await logErrorDirect(record)
  // Not awaited, so a slow alert does not hold back the next report, and its failure is swallowed.
  // It goes out whichever way the record was sent.
  if (severity === 'critical') {
    backendClient.functions
      .invoke('send-critical-error-alert', {
        body: { ...shared, context } satisfies FunctionInput<'send-critical-error-alert'>,
      })
      .catch(() => {})
  }
}

function withoutSecrets(context: ErrorContext): ErrorContext {
  return Object.fromEntries(
    Object.entries(context).map(([name, value]) => [
      name,
      typeof value === 'string' ? safeAddress(value) : value,
    ]),
  )
}

/**
 * Any failure to read the session becomes null, so the report still leaves, without an address.
 */
async function signedInEmail(): Promise<string | null> {
  try {
    const { data } = await backendClient.auth.getSession()
    return data.session?.user.email ?? null
  } catch {
    return null
  }
}

/** Past the client and our own wrappers of `fetch`, either of which may be what fails. */
async function logErrorDirect(record: ErrorLogRecord): Promise<void> {
  if (!navigator.onLine) return
  // Once the hooks are installed, `window.fetch` is the wrapper, hence the kept original first.
  const request = pageFetch ?? window.fetch
  try {
    await request(`${BACKEND_URL}/functions/v1/log-error`, {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        apikey: BACKEND_ANON_KEY,
        Authorization: `Bearer ${BACKEND_ANON_KEY}`,
      },
      body: JSON.stringify(record),
    })
  } catch {
    // That was the last way to tell anybody.
  }
}

/**
 * Takes whatever was thrown. Without a severity the report goes out as `medium`, the default in
 * `send`.
 */
export function reportError(
  error: unknown,
  errorType: string,
  context?: ErrorContext,
  severity?: Severity,
): Promise<void> {
  const isError = error instanceof Error
  return logError({
    errorType,
    errorMessage: isError ? error.message : String(error),
    stackTrace: isError ? error.stack : undefined,
    context,
    severity,
  })
}

/** For an operation of the business that failed. One that was forbidden is critical: rights are set up wrongly. */
export function logBusinessError(
  operation: string,
  error: unknown,
  context: ErrorContext = {},
  severity: Severity = 'high',
): Promise<void> {
  const message = messageOf(error)
  // The text alone decides: "permission denied for table x" turns a caller's `medium` into
  // `critical`, which also makes `send` raise an alert.
  const isRlsFailure = /row-level security|RLS/.test(message)
  const isPermissionFailure = /permission denied|not authorized/.test(message)
  return logError({
    errorType: 'BUSINESS_ERROR',
    errorMessage: `[${operation}] ${message}`,
    stackTrace: error instanceof Error ? error.stack : undefined,
    context: {
      ...context,
      operation,
      is_rls_failure: isRlsFailure,
      is_permission_failure: isPermissionFailure,
    },
    severity: isRlsFailure || isPermissionFailure ? 'critical' : severity,
  })
}

/**
 * Backend errors may be plain objects: `{ message: 'x' }` gives "x", while an object whose message
 * is missing or null is written out whole.
 */
function messageOf(error: unknown): string {
  if (error instanceof Error) return error.message
  if (typeof error !== 'object' || error === null) return String(error)
  return 'message' in error && error.message != null ? String(error.message) : jsonOf(error)
}

/** For a list without a row where there must be some: rights or a place may be set up wrongly. */
export const logEmptyResult = (operation: string, context: ErrorContext = {}): Promise<void> =>
  logError({
    errorType: 'EMPTY_RESULT',
    errorMessage: `[${operation}] Query returned no results when data was expected`,
    context: { ...context, operation },
    severity: 'medium',
  })

/** Lets every failure that nobody handles reach the reporter. Called once, when the application starts. */
export function installGlobalErrorHooks(): void {
  // Both originals must be taken before the last two calls replace them. A second run would keep
  // the wrappers as originals.
  consoleError = console.error
  pageFetch = window.fetch
  window.addEventListener('unhandledrejection', reportRejection)
  window.addEventListener('error', reportScriptError)
  captureConsole(consoleError)
  watchRequests(pageFetch)
}

function reportRejection({ reason }: PromiseRejectionEvent): void {
  const message = reason instanceof Error ? reason.message : String(reason)
  // Cancelled work is no failure. The reason can be anything, even null, hence `?.`.
  if (['AbortError', 'CanceledError'].includes(reason?.name)) return
  if (isBenign(message) || isNetworkFailure(message)) return
  void reportError(reason, 'UNHANDLED_PROMISE_REJECTION', { type: 'unhandled_rejection' }, 'high')
}

/**
 * Elements that fail to load do not arrive here, as their error events do not bubble up to the
 * window.
 */
function reportScriptError({ message, filename, lineno, colno, error }: ErrorEvent): void {
  if (isBenign(message) || isBenign(filename) || isInjectedScriptError(message, filename)) return
  void logError({
    errorType: 'GLOBAL_ERROR',
    errorMessage: message || 'Unknown window error',
    stackTrace: error?.stack,
    context: { filename, lineno, colno, type: 'window_error' },
    severity: 'high',
  })
}

function captureConsole(write: typeof console.error): void {
  console.error = (...values: unknown[]) => {
    // Written first, so the console shows everything, whatever is then left unreported.
    write(...values)
    if (sending) return
    // `console.error('Save failed', new Error('x'))` becomes "Save failed x", with the stack of
    // the first error among the values. Noise is judged on the full text, before it is cut.
    const text = values
      .map((value) =>
        value instanceof Error ? value.message : typeof value === 'string' ? value : jsonOf(value),
      )
      .join(' ')
    if (isConsoleNoise(text)) return
    void logError({
      errorType: 'CONSOLE_ERROR',
      errorMessage: text.slice(0, CONSOLE_TEXT_LENGTH),
      stackTrace: values.find((value) => value instanceof Error)?.stack,
      context: { type: 'console_error', argCount: values.length },
      severity: 'medium',
    })
  }
}

function watchRequests(request: typeof window.fetch): void {
  // Callers notice no difference: they get the same response, or the same error thrown again.
  window.fetch = async (...args) => {
    const address = addressOf(args[0])
    const url = address.slice(0, ADDRESS_LENGTH)
    try {
      const response = await request(...args)
      // Answers below 500, such as 404, are left to the caller. The full address is checked,
      // though the report carries just its first 500 characters.
      if (response.status >= 500 && !isUnreportedAddress(address)) {
        void logError({
          errorType: 'SERVER_ERROR',
          errorMessage: `HTTP ${response.status} ${response.statusText}`,
          context: { url, status: response.status, type: 'fetch_server_error' },
          severity: 'high',
        })
      }
      return response
    } catch (error) {
      const message = error instanceof Error ? error.message : 'Network request failed'
      if (!isUnreportedAddress(address) && !isNetworkFailure(message)) {
        void logError({
          errorType: 'NETWORK_ERROR',
          errorMessage: message,
          stackTrace: error instanceof Error ? error.stack : undefined,
          context: { url, type: 'fetch_network_error' },
          severity: 'high',
        })
      }
      throw error
    }
  }
}

/**
 * A `Request` must be asked for its `url`, since turning it into a string would lose the address.
 */
function addressOf(target: RequestInfo | URL): string {
  return target instanceof Request ? target.url : String(target ?? 'unknown')
}
