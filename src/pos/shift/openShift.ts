import { clearDayEndTerminalLock } from '@/dayend/dayEndTerminalLock'
import { isNoConnection } from '@/device/queue/uploadErrors'
import { askAtTill } from '@/device/terminalProxy'
import { roundCents } from '@/shared/money'
import type { TradingDate } from '@/shared/tradingDay'
import { createOfflineSession } from '@/terminal/sessions/offlineCashSessions'
import { rememberOpenCashSession } from '@/terminal/sessions/rememberedSession'

/** South African notes and coins, in rand. */
export const FLOAT_DENOMINATIONS = [
  { value: 200, label: 'R200' },
  { value: 100, label: 'R100' },
  { value: 50, label: 'R50' },
  { value: 20, label: 'R20' },
  { value: 10, label: 'R10' },
  { value: 5, label: 'R5' },
  { value: 2, label: 'R2' },
  { value: 1, label: 'R1' },
  { value: 0.5, label: '50c' },
  { value: 0.2, label: '20c' },
  { value: 0.1, label: '10c' },
] as const

export interface Denomination {
  value: number
  label: string
}

/** How many of each value, by value. */
export type CashCount = Record<number, number>

export const countedTotal = (count: CashCount): number =>
  roundCents(FLOAT_DENOMINATIONS.reduce((sum, { value }) => sum + value * (count[value] ?? 0), 0))

export interface ShiftToOpen {
  /** Made once for the opening, however often it is tried. */
  clientSessionId: string
  branchId: string
  terminalId?: string | null
  userId: string
  float: number
  tradingDate: TradingDate
}

export interface OpenedShift {
  sessionId: string
  openingBalance: number
  /** With which its cash will be banked. An earlier release of the backend doesn't say. */
  tradingDate?: TradingDate
  /** `resumed`: the terminal's shift was still open. */
  how: 'opened' | 'resumed' | 'offline' | 'unreachable' | 'refused'
}

/** Opens the shift on the backend, or on the device when the backend doesn't: a till must sell. */
export async function openShift(shift: ShiftToOpen): Promise<OpenedShift> {
  const { clientSessionId, branchId, terminalId, userId, float, tradingDate } = shift
  clearDayEndTerminalLock(branchId, terminalId)
  if (!navigator.onLine) return openOnDevice(shift, 'offline')
  try {
    const reply = await askAtTill(
      'open_terminal_float',
      branchId,
      {
        terminalId,
        userId,
        tradingDate,
        amount: float,
        clientSessionId,
        notes: 'Opening cash-up from POS shift start',
      },
      { fallback: 'The shift could not be opened' },
    )
    const { sessionId, existing, openedAt, tradingDate: day } = reply
    const known = Number(reply.openingBalance)
    // A shift that was opened without a count gets the one made now.
    const openingBalance = existing && known === 0 ? float : known
    rememberOpenCashSession({
      id: sessionId,
      branch_id: branchId,
      terminal_id: terminalId,
      user_id: userId,
      opening_balance: openingBalance,
      opened_at: openedAt,
      trading_date: day,
      created_at: openedAt,
    })
    return { sessionId, openingBalance, tradingDate: day, how: existing ? 'resumed' : 'opened' }
  } catch (error) {
    console.warn('[POSOpeningFloat] not opened on the backend:', error)
    return openOnDevice(shift, isNoConnection(error) ? 'unreachable' : 'refused')
  }
}

async function openOnDevice(shift: ShiftToOpen, how: OpenedShift['how']): Promise<OpenedShift> {
  const { float, ...session } = shift
  const opened = await createOfflineSession({ ...session, openingBalance: float, forceNew: true })
  return {
    sessionId: opened.client_session_id,
    openingBalance: opened.opening_balance,
    tradingDate: shift.tradingDate,
    how,
  }
}
