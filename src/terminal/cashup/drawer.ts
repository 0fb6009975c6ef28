import { backendNow } from '@/device/backendClock'
import { getDrawerPayoutsForCashUpWindow } from '@/device/drawerPayouts'
import { forgetRemoved } from '@/device/history/forgetRemoved'
import { pullSalesDelta } from '@/device/history/pullSalesHistory'
import { roundCents } from '@/shared/money'
import type { TenderBucket } from '@/shared/tenders'
import { dayOfShift, type TradingDate } from '@/shared/tradingDay'
import { withTimeout } from '@/shared/withTimeout'
import { type CashUpTenderTotals, computeExpectedTendersForCashUpWindow } from './expectedTenders'

/** The cashier waits for the count dialog. What the backend says later is known by the time he has counted. */
const REFRESH_LIMIT_MS = 700

/** The shift that is open at a till. */
export interface Shift {
  /** The backend's id, or the device's own while it is on its way. */
  id: string
  branchId: string
  terminalId: string
  openedAt: string
  openingFloat: number
  /** As chosen at the float. Ask `dayOfShift`. */
  tradingDate?: TradingDate | null
}

export interface Drawer extends Omit<CashUpTenderTotals, 'windowStartIso' | 'windowEndIso'> {
  shift: Shift
  /** With which the drawer's cash is banked. */
  tradingDate: TradingDate
  countedAt: string
  /** What each tender should be counted at: cash with float and without pay-outs, cards with tips. */
  expected: Record<TenderBucket, number>
  payouts: Awaited<ReturnType<typeof getDrawerPayoutsForCashUpWindow>>
}

/**
 * What a till's drawer must hold: the float of its shift and all since. Count dialog, shift report, X and Z take it from
 * here. It needs no network.
 */
export async function readDrawer(shift: Shift): Promise<Drawer> {
  const { branchId, terminalId, openedAt, openingFloat } = shift
  const refreshing = Promise.all([pullSalesDelta(branchId), forgetRemoved(branchId, terminalId, openedAt)])
  await withTimeout(refreshing, REFRESH_LIMIT_MS, 'drawer refresh').catch(() => {})
  const countedAt = backendNow().toISOString()
  const window = { windowStartIso: openedAt, windowEndIso: countedAt, terminalId, openingFloat }
  const {
    windowStartIso: _,
    windowEndIso: __,
    ...totals
  } = await computeExpectedTendersForCashUpWindow(branchId, window)
  const { card, eft, slips, other, cardTips, expectedCashInDrawer } = totals
  return {
    ...totals,
    shift,
    tradingDate: dayOfShift(openedAt, shift.tradingDate),
    countedAt,
    expected: {
      cash: expectedCashInDrawer,
      card: roundCents(card + cardTips),
      ...{ eft, ...slips, other },
    },
    payouts: await getDrawerPayoutsForCashUpWindow(branchId, openedAt, countedAt, terminalId),
  }
}
