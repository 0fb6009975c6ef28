import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { Row } from '@/core/writes'
import { backendNow } from '@/device/backendClock'
import { listCachedClosures } from '@/device/history/closureCache'
import { addDays, dayOfShift, sastDateString, sastTimeString, type TradingDate } from '@/shared/tradingDay'
import { type RememberedSession, readRememberedSession } from '../sessions/rememberedSession'

/** In the morning a day that nobody has closed is a missed one, as the backend sees it too. */
const NIGHT_ENDS = '05:00'

/** The first such morning after a moment. */
export function nextMorning(after: Date | number): number {
  const morning = Date.parse(`${sastDateString(after)}T${NIGHT_ENDS}+02:00`)
  return morning > Number(after) ? morning : morning + DAY_MS
}

/** The trade of the evening before may still go on. */
export const isNight = (now = backendNow()): boolean => sastTimeString(now) < NIGHT_ENDS

const DAY_MS = 24 * 60 * 60 * 1000

/** Whoever changes shift at night does so at once. A bakery that opens at four begins its day. */
const LONGEST_CHANGE_MS = 3 * 60 * 60 * 1000

type KnownShift = Pick<RememberedSession, 'opened_at' | 'trading_date' | 'closed_at'>

/**
 * The day on which a branch trades, and the next float is put in: today, or after midnight the day before, for as long as
 * its shifts go on and nobody has closed it. It needs no network.
 */
export async function dayUnderWay(branchId: string, terminalId?: string | null): Promise<TradingDate> {
  const now = backendNow()
  const today = sastDateString(now)
  if (!isNight(now)) return today
  const yesterday = addDays(today, -1)
  const shifts = await shiftsOfBranch(branchId, terminalId)
  const hasDay = (day: TradingDate) => (shift: KnownShift) =>
    dayOfShift(shift.opened_at, shift.trading_date) === day
  const goesOn = ({ closed_at }: KnownShift) =>
    !closed_at || now.getTime() - Date.parse(closed_at) < LONGEST_CHANGE_MS
  if (shifts.some(hasDay(today)) || !shifts.filter(hasDay(yesterday)).some(goesOn)) return today
  return (await closedDays(branchId)).has(yesterday) ? today : yesterday
}

/** This till's own last shift is known here before the backend has it. */
async function shiftsOfBranch(branchId: string, terminalId?: string | null): Promise<KnownShift[]> {
  const own = readRememberedSession(branchId, terminalId)
  const pulled = await offlineStorage.getByIndex<Row<'cash_register_sessions'>>(
    STORES.CASH_SESSIONS_CACHE,
    'branch_id',
    branchId,
  )
  // Drawers of the office take no part in the night.
  const others = pulled.filter(({ id, terminal_id }) => terminal_id && id !== own?.server_session_id)
  return own ? [own, ...others] : others
}

/** As far as this device knows. */
export async function closedDays(branchId: string): Promise<ReadonlySet<TradingDate>> {
  const standing = (await listCachedClosures(branchId)).filter(({ status }) => status !== 'reopened')
  return new Set(
    standing.flatMap(({ trading_date, covered_dates }) => [trading_date ?? [], covered_dates ?? []].flat()),
  )
}
