import { backendClient } from '@/core/backendClient'
import { shiftsBeingClosed } from '@/dayend/terminalShiftClosures'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { backendNow } from '@/shared/backendClock'
import { withTimeout } from '@/shared/withTimeout'
import { closeCachedOpenSession, findOpenLocalSession } from '@/terminal/sessions/offlineCashSessions'
import { type RememberedSession, rememberOpenCashSession } from '@/terminal/sessions/rememberedSession'

export interface OpenCashSession {
  id: string
  opening_balance: number
  opened_at: string
  /** As chosen at the float. */
  trading_date?: string | null
  created_at: string
}

const ANSWER_LIMIT_MS = 2500
/** A shift that nobody closed in a week is nobody's shift. */
const LONGEST_SHIFT_MS = 7 * 24 * 60 * 60 * 1000

export const cashSessionKey = (branchId?: string | null, terminalId?: string | null) =>
  ['cash-session-check', branchId, terminalId] as const

/** The shift that is open at this till, as the backend knows it or else the device. Never fails. */
export async function checkCashSession(
  branchId: string,
  terminalId: string,
): Promise<OpenCashSession | null> {
  let isAnswered = false
  if (navigator.onLine) {
    try {
      // Before the backend is asked: a Z-read that arrives meanwhile closes what the answer still calls open.
      const closing = await shiftsBeingClosed()
      const open = await withTimeout(
        readOpenSession(branchId, terminalId),
        ANSWER_LIMIT_MS,
        'cash-session-check',
      )
      isAnswered = true
      if (open && ![open.id, open.client_session_id].some((id) => id && closing.includes(id))) {
        const opening_balance = Number(open.opening_balance) || 0
        const { id, branch_id, user_id, opened_at, trading_date, created_at } = open
        rememberOpenCashSession({
          ...{ id, branch_id, user_id, opened_at, trading_date, created_at },
          terminal_id: terminalId,
          opening_balance,
        })
        return { ...open, opening_balance }
      }
    } catch (error) {
      console.warn('[POS] cloud cash-session check failed, checking local shift', error)
    }
  }
  const local = await findOpenLocalSession(branchId, terminalId).catch(() => null)
  if (!local) return null
  if (isAnswered && local.server_session_id) {
    // What the backend has and doesn't call open has been closed, by another till or by the back office.
    await closeCachedOpenSession(branchId, terminalId)
    return null
  }
  const { opening_balance, opened_at, trading_date, created_at } = local
  return {
    id: local.server_session_id || (local as RememberedSession).client_session_id,
    opening_balance,
    opened_at,
    trading_date,
    created_at,
  }
}

async function readOpenSession(branchId: string, terminalId: string) {
  const since = new Date(backendNow().getTime() - LONGEST_SHIFT_MS).toISOString()
  const sessions = await selectWithProxyFallback('cash_register_sessions', branchId, () =>
    backendClient
      .from('cash_register_sessions')
      .select('*')
      .eq('branch_id', branchId)
      .eq('terminal_id', terminalId)
      .eq('status', 'open')
      .gt('created_at', since)
      .order('opened_at', { ascending: false })
      .limit(1),
  )
  return sessions.find((session) => session.terminal_id === terminalId)
}
