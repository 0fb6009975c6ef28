import { callServerFunction, type FunctionReply } from '@/core/serverFunctions'
import { mirrorClosureToCache } from '@/device/history/closureCache'
import { isNoConnection } from '@/device/queue/uploadErrors'
import { getTerminalAuth } from '@/device/terminalAuth'
import { type ActionReply, askForBranch } from '@/device/terminalProxy'
import { readTerminalSession } from '@/device/terminalSession'
import { backendNow } from '@/shared/backendClock'
import { roundCents } from '@/shared/money'
import type { TradingDate } from '@/shared/tradingDay'
import { setDayEndTerminalLock } from './dayEndTerminalLock'
import { queueOfflineClosure } from './offlineCashUp'

/** A day end files and adds up thousands of sales. */
const ANSWER_LIMIT_MS = 20_000

/** All that a day end is made of, read at one time. */
export type DayEndState = ActionReply<'read_day_end'>

/**
 * What stands before and in a day end, of the running day unless another is named. Throws when it can't be read: unknown
 * blocks a day end, and its figures come from here alone.
 */
export const readDayEnd = (
  branchId: string,
  tradingDate?: TradingDate | null,
  coveredDates?: TradingDate[] | null,
  withItems = false,
): Promise<DayEndState> =>
  askForBranch(
    'read_day_end',
    branchId,
    getTerminalAuth({ branchId, evenIfRefused: true }),
    { tradingDate, coveredDates, withItems },
    { fallback: 'The day could not be read', timeoutMs: ANSWER_LIMIT_MS },
  )

/** Whether the tills have done their part, so that only the day end is missing. */
export const isDayEndPending = ({ closed, drawers, tills }: DayEndState): boolean =>
  !closed && drawers.length > 0 && tills.every(({ is_closed }) => is_closed)

export interface DayToClose {
  /** From `newDayEndClosureId`, made once for this day end however often it is tried. */
  id: string
  branchId: string
  tenantId: string | null
  /** As it was shown. Where it is no longer true, the backend refuses. */
  state: DayEndState
  closedBy: string
  coveredDates?: TradingDate[] | null
  /** Counted in the wizard: all cash of a day on which no till has counted, or once more what the tills have counted. */
  count?: { float: number; expected: number; counted: number } | null
  /** The card machine's total, tips included. */
  cardCounted?: number | null
  notes?: string | null
  clockOutStaff: boolean
}

/** Null where the day end waits on this device, because nobody answered. */
export type DayClosed = FunctionReply<'close-day-end'>['closure'] | null

/**
 * Closes a day by the figures that somebody sees. A refusal is thrown as a `ServerFunctionError`; its reply has a `code`
 * and what the screen needs to say more: `CLOSED` (`closed`), `TILLS_OPEN` (`tills`), `ORDERS_OPEN` (`blockers`) and
 * `CHANGED` (`figures`).
 */
export async function closeDay(day: DayToClose): Promise<DayClosed> {
  const { branchId, state, clockOutStaff } = day
  const closure = closureOf(day)
  const terminalAuth = getTerminalAuth({ branchId, evenIfRefused: true })
  const options = { fallback: 'The day could not be closed', timeoutMs: ANSWER_LIMIT_MS, mustConfirm: true }
  let written: DayClosed
  try {
    const reply = await callServerFunction(
      'close-day-end',
      { closure, terminalAuth, live: { clockOutStaff } },
      options,
    )
    written = reply.closure ?? null
  } catch (error) {
    if (!isNoConnection(error)) throw error
    // It may have landed: under the same id it is found again, and else taken as it comes.
    await queueOfflineClosure(closure)
    written = null
  }
  if (written) await mirrorClosureToCache(written)
  if (state.tradingDate >= state.runningDay) {
    setDayEndTerminalLock({
      branchId,
      terminalId: readTerminalSession()?.terminal_id ?? null,
      tradingDate: state.tradingDate,
      closedAt: written?.closed_at ?? closure.closed_at,
      closedBy: day.closedBy,
      offline: !written,
    })
  }
  return written
}

function closureOf({ id, branchId, tenantId, state, coveredDates, count, ...day }: DayToClose) {
  const { sales, cash } = state.figures
  const { float, expected, counted } = count ?? cash
  return {
    client_closure_id: id,
    branch_id: branchId,
    tenant_id: tenantId,
    trading_date: state.tradingDate,
    closed_by: day.closedBy,
    closed_at: backendNow().toISOString(),
    opening_float: float,
    cash_expected: expected,
    cash_counted: counted,
    variance: roundCents(counted - expected),
    // A backend of the release before this doesn't know the column.
    ...(count && cash.drawers > 0 && { tills_counted: cash.counted }),
    total_revenue: sales.total,
    cash_sales: sales.cash,
    card_sales: sales.card,
    transaction_count: sales.sales_count,
    card_counted: day.cardCounted ?? null,
    notes: day.notes || null,
    is_combined_window: Boolean(coveredDates?.length),
    covered_dates: coveredDates?.length ? coveredDates : null,
  }
}
