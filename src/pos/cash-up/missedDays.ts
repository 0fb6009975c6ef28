import { forceRefreshClosures } from '@/dayend/refreshClosures'
import { closedDaysOf } from '@/dayend/tradingDayOverride'
import {
  evaluateTradingWindow,
  getMissedDayPlan,
  type MissedDayPlan,
  type TradingWindowStatus,
} from '@/dayend/tradingWindow'
import { countsAsSold } from '@/device/history/cachedSales'
import { listCachedClosures } from '@/device/history/closureCache'
import { cachedSalesSince } from '@/device/history/readSales'
import { counted } from '@/shared/counted'
import { getClosureBoundaryIso, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { withTimeout } from '@/shared/withTimeout'
import type { Shift } from '@/terminal/cashup/drawer'
import { notify } from '@/ui/layers/toast'
import type { Till } from '../till/till'
import { startCashUp } from './cashUp'
import { combineDays, combinedDays } from './combinedDays'
import { beginDayEnd, isFree } from './dayEnd'
import { shiftAtTill } from './shiftAtTill'
import { tradingNow } from './tradingNow'

/** How the missed days shall be closed. */
export type MissedDaysDecision = 'separately' | 'combined' | 'reopen'

const REFRESH_LIMIT_MS = 4000

/** Days that nobody has closed and that have to be decided on before more is sold; null where there are none. */
export async function findMissedDays(till: Till): Promise<MissedDayPlan | null> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) return null
  const plan = await planOf(till, branchId)
  if (!plan.requiresDecision || !navigator.onLine) return plan.requiresDecision ? plan : null
  // Another till may have closed them. Nobody is stopped by what this device has only not heard of.
  await withTimeout(forceRefreshClosures(branchId), REFRESH_LIMIT_MS).catch(() => {})
  const known = await planOf(till, branchId)
  return known.requiresDecision ? known : null
}

async function planOf(till: Till, branchId: string): Promise<MissedDayPlan> {
  const closures = await listCachedClosures(branchId)
  const boundaries = closures
    .filter(({ status }) => status !== 'reopened')
    .map((closure) => Date.parse(getClosureBoundaryIso(closure) ?? ''))
  const since = Math.max(0, ...boundaries.filter(Number.isFinite))
  const isClosedDay = closedDaysOf(branchId)
  const sales = (await cachedSalesSince(branchId, since)).filter(
    (sale) =>
      Date.parse(sale.created_at) > since &&
      countsAsSold(sale) &&
      !sale.is_historical_capture &&
      // What an evening has sold past midnight is no day of trade: the next day end takes it.
      !isClosedDay(sastDateString(sale.created_at)),
  )
  const { shift } = till.read()
  return getMissedDayPlan(closures, sales, shift.openedAt, tradingNow(shift), isClosedDay)
}

/** How long a shift that is being counted has gone on, and which days nobody has closed before it. */
export async function windowOfShift(shift: Shift): Promise<TradingWindowStatus> {
  const closures = await listCachedClosures(shift.branchId).catch(() => [])
  return evaluateTradingWindow(closures, shift.openedAt, tradingNow(shift), closedDaysOf(shift.branchId))
}

const LOOK_EVERY_MS = 15 * 60_000

/** Asks between two customers, once for each shift. The till's header names the days for as long as they are open. */
export function watchMissedDays(till: Till): () => void {
  let decidedFor: string | null = null
  let isLooking = false
  const mayAsk = () => {
    const { staffSessionStarted, launcherOverlayOpen } = till.read().staff
    return staffSessionStarted && !launcherOverlayOpen && isFree(till)
  }
  const look = async () => {
    const { openedAt } = till.read().shift
    if (isLooking || !openedAt || combinedDays(till) || !mayAsk()) return
    isLooking = true
    try {
      const plan = await findMissedDays(till)
      till.change('shift', { missedDays: plan })
      if (!plan || openedAt === decidedFor || !mayAsk()) return
      const decision = await till.ask('missedDays', plan)
      decidedFor = openedAt
      if (decision) await closeMissedDays(till, plan, decision)
    } catch (error) {
      console.warn('[cash-up] missed days not checked:', error)
    } finally {
      isLooking = false
    }
  }
  void look()
  const timer = setInterval(look, LOOK_EVERY_MS)
  let known = key(till)
  const end = till.subscribe(() => {
    if (known === key(till)) return
    known = key(till)
    void look()
  })
  return () => {
    clearInterval(timer)
    end()
  }
}

const key = (till: Till) => `${till.read().shift.openedAt} ${till.read().staff.staffSessionStarted}`

async function closeMissedDays(
  till: Till,
  { missedDates }: MissedDayPlan,
  decision: MissedDaysDecision,
): Promise<void> {
  if (decision === 'combined') {
    combineDays(till, missedDates)
    till.change('shift', { missedDays: null })
    const days = missedDates.join(', ') || 'today'
    notify.warning(
      `Combined window in effect — covers ${days}. The next closure will report as ONE combined day-end.`,
      { duration: 10_000 },
    )
  } else if (decision === 'reopen') {
    notify.info('Open Day-End from More → Reports to choose a closure to reopen.')
  } else {
    const count = Math.max(1, missedDates.length)
    notify.info(`Close ${counted(count, 'missed day-end')} now — back-date each one in the wizard.`, {
      duration: 6000,
    })
    await beginWithFirst(till, missedDates)
  }
}

async function beginWithFirst(till: Till, missedDates: readonly TradingDate[]): Promise<void> {
  if (await shiftAtTill(till)) await startCashUp(till)
  else beginDayEnd(till, missedDates[0])
}

/** For whoever has put it off: the cashier chose to close the days, and then served the queue first. */
export async function resolveMissedDays(till: Till): Promise<void> {
  const plan = await findMissedDays(till)
  till.change('shift', { missedDays: plan })
  if (!plan) {
    notify.info('These days have been closed at another till.')
    return
  }
  notify.info('Resolve previous day: back-date the cash-up in the wizard.')
  await beginWithFirst(till, plan.missedDates)
}
