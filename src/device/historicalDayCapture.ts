import { newId } from '@/shared/ids'
import { roundCents } from '@/shared/money'
import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { auditCapture } from './captureAudit'

/*
 * For one hour a till files its sales under a past trading day, such as those written on paper while it was down.
 * The session lives on the device, so that it works without a connection.
 */

export const HDC_DURATION_MS = 60 * 60_000
export const HDC_MAX_PAST_DAYS = 90

const SESSION_KEY = 'tillora.hdc.session.v1'
const NUMBER_PREFIX = 'HSD-'
/** Timers may fire a moment early, and must not find the session still running. */
const EXPIRY_MARGIN_MS = 250

export interface HDCSession {
  client_session_id: string
  tenant_id: string
  branch_id: string
  terminal_id: string | null
  effective_trading_date: TradingDate
  /** The manager who allowed it. */
  activated_by: string | null
  activated_by_name: string | null
  activated_at_iso: string
  expires_at_iso: string
  reason: string
  sales_count: number
  sales_total: number
  /** Only in what is sent to the backend. */
  ended_at_iso?: string
  end_reason?: EndReason
}

type EndReason = 'manual' | 'expired'

export type HDCRequest = Pick<
  HDCSession,
  | 'tenant_id'
  | 'branch_id'
  | 'terminal_id'
  | 'effective_trading_date'
  | 'activated_by'
  | 'activated_by_name'
  | 'reason'
>

export function isValidHDCDate(date: string): boolean {
  const today = sastDateString()
  return Array.from({ length: HDC_MAX_PAST_DAYS }, (_, at) => addDays(today, -at - 1)).includes(date)
}

export function getActiveHDCSession(): HDCSession | null {
  const session = readSession()
  return session && remainingMs(session) > 0 ? session : null
}

export const isHDCActive = (): boolean => getActiveHDCSession() !== null

export function getHDCRemainingMs(): number {
  const session = getActiveHDCSession()
  return session ? remainingMs(session) : 0
}

export function formatRemaining(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000))
  return [Math.floor(seconds / 60), seconds % 60].map((part) => String(part).padStart(2, '0')).join(':')
}

export function applyHDCOrderNumberPrefix<Number extends string | null | undefined>(orderNumber: Number) {
  return !orderNumber || orderNumber.startsWith(NUMBER_PREFIX)
    ? orderNumber
    : `${NUMBER_PREFIX}${orderNumber}`
}

export async function startHDCSession(request: HDCRequest): Promise<HDCSession> {
  if (!isValidHDCDate(request.effective_trading_date)) {
    throw new Error('Pick a past trading date within the last 90 days.')
  }
  const replaced = readSession()
  const now = Date.now()
  const session: HDCSession = {
    ...request,
    client_session_id: newId(),
    activated_at_iso: new Date(now).toISOString(),
    expires_at_iso: new Date(now + HDC_DURATION_MS).toISOString(),
    sales_count: 0,
    sales_total: 0,
  }
  // Must not fail unseen: the sales would land on today.
  localStorage.setItem(SESSION_KEY, JSON.stringify(session))
  announce()
  if (replaced) await auditEnd(replaced, remainingMs(replaced) > 0 ? 'manual' : 'expired')
  await auditCapture('start', session)
  return session
}

export async function endHDCSession(reason: EndReason): Promise<void> {
  const session = readSession()
  localStorage.removeItem(SESSION_KEY)
  announce()
  if (session) await auditEnd(session, reason)
}

const auditEnd = (session: HDCSession, end_reason: EndReason) =>
  auditCapture('end', { ...session, ended_at_iso: new Date().toISOString(), end_reason })

/** Counts a completed sale, with what the customer paid. */
export function recordHDCSale(amount: number): void {
  const session = getActiveHDCSession()
  if (!session) return
  session.sales_count++
  session.sales_total = roundCents(session.sales_total + (Number(amount) || 0))
  try {
    localStorage.setItem(SESSION_KEY, JSON.stringify(session))
  } catch (error) {
    // The sale itself is safe in the queue; only the session's own count falls short.
    console.error('[HDC] sale not counted', error)
  }
  announce()
}

type Listener = (session: HDCSession | null) => void
const listeners = new Set<Listener>()
let expiry: ReturnType<typeof setTimeout> | undefined

/** Calls the listener at once and after every change, until the function that it gives is called. */
export function subscribeHDC(listener: Listener): () => void {
  listeners.add(listener)
  announce([listener])
  return () => void listeners.delete(listener)
}

function announce(to: Iterable<Listener> = listeners): void {
  const session = getActiveHDCSession()
  const { dataset } = document.documentElement
  if (session) dataset.hdc = 'on'
  else delete dataset.hdc
  watchExpiry()
  for (const listener of to) {
    try {
      listener(session)
    } catch (error) {
      console.error('[HDC] listener failed', error)
    }
  }
}

/** Also ends a session whose time ran out while the application was closed: its count is still to be sent. */
function watchExpiry(): void {
  clearTimeout(expiry)
  const session = readSession()
  if (!session) return
  const left = remainingMs(session)
  if (left > 0) expiry = setTimeout(announce, left + EXPIRY_MARGIN_MS)
  else void endHDCSession('expired')
}

// Other windows of this terminal sell under the same session.
if (typeof window !== 'undefined') {
  window.addEventListener('storage', ({ key }) => {
    if (key === SESSION_KEY) announce()
  })
}

/** A clock that was set back since must not prolong it: what is sold now would go on landing on the past day. */
function remainingMs({ expires_at_iso }: HDCSession): number {
  const left = Date.parse(expires_at_iso) - Date.now()
  return left > HDC_DURATION_MS ? 0 : left
}

function readSession(): HDCSession | null {
  try {
    const session = JSON.parse(localStorage.getItem(SESSION_KEY) ?? 'null')
    return session?.expires_at_iso && !session.ended_at_iso ? session : null
  } catch {
    return null
  }
}
