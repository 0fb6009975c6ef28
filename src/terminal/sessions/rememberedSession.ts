import { backendNow } from '@/shared/backendClock'

/** A till that restarts finds its open shift again; a note that is older belongs to a shift nobody closed. */
const VALID_FOR_MS = 7 * 24 * 60 * 60 * 1000

const DEVICE_SESSION_ID = /^offline_sess_/

/** The cash session that is open at a till, as the device remembers it for its next start. */
export interface RememberedSession {
  id: string
  kind: 'cash_session_open'
  client_session_id: string
  server_session_id: string | null
  branch_id: string
  terminal_id: string | null
  user_id: string | null
  opening_balance: number
  opened_at: string
  /** As chosen at the float. Missing from an earlier release. */
  trading_date?: string | null
  created_at: string
  status: 'open' | 'closed'
  closed_at: string | null
  closing_balance: number | null
  expected_balance: number | null
  variance: number | null
  remembered_at: string
}

export type SessionToRemember = Partial<Omit<RememberedSession, 'kind' | 'remembered_at'>>

const openCashSessionKey = (branchId: string, terminalId: string | null | undefined) =>
  `tillora.openCashSession.v2.${branchId}.${terminalId || 'branch'}`

export function isRecentSession(session: { opened_at?: string | null; created_at?: string | null }): boolean {
  const openedAt = Date.parse(session.opened_at || session.created_at || '')
  return backendNow().getTime() - openedAt <= VALID_FOR_MS
}

export function rememberOpenCashSession(session: SessionToRemember): void {
  const { id, branch_id } = session
  if (!id || !branch_id) return
  const now = backendNow().toISOString()
  const remembered: RememberedSession = {
    id,
    kind: 'cash_session_open',
    client_session_id: id,
    server_session_id: session.server_session_id || (DEVICE_SESSION_ID.test(id) ? null : id),
    branch_id,
    terminal_id: session.terminal_id ?? null,
    user_id: session.user_id ?? null,
    opening_balance: Number(session.opening_balance) || 0,
    opened_at: session.opened_at || now,
    trading_date: session.trading_date ?? null,
    created_at: session.created_at || session.opened_at || now,
    status: session.status ?? 'open',
    closed_at: session.closed_at ?? null,
    closing_balance: session.closing_balance ?? null,
    expected_balance: session.expected_balance ?? null,
    variance: session.variance ?? null,
    remembered_at: now,
  }
  try {
    localStorage.setItem(openCashSessionKey(branch_id, session.terminal_id), JSON.stringify(remembered))
  } catch {
    // The queue and the backend know the session too.
  }
}

/** What is remembered, whatever state it is in. */
export function readRememberedSession(
  branchId: string | null | undefined,
  terminalId: string | null | undefined,
): RememberedSession | null {
  if (!branchId) return null
  try {
    const session = JSON.parse(localStorage.getItem(openCashSessionKey(branchId, terminalId)) ?? 'null')
    return session?.id && session.branch_id === branchId ? session : null
  } catch {
    return null
  }
}

export function readCachedOpenSession(
  branchId: string | null | undefined,
  terminalId: string | null | undefined,
): RememberedSession | null {
  const session = readRememberedSession(branchId, terminalId)
  return session && session.status !== 'closed' && isRecentSession(session) ? session : null
}
