import { backendNow } from '@/device/backendClock'
import { type CachedSale, countsAsSold, isDiscarded } from '@/device/history/cachedSales'
import { getNewestClosure } from '@/device/history/closureCache'
import { cachedSalesOfDays, cachedSalesSince } from '@/device/history/readSales'
import { isQueuedSale, type PendingQueueItem, type QueuedSale } from '@/device/queue/queueRecords'
import {
  getClosureBoundaryIso,
  safeTradingDate,
  startOfTradingDayIso,
  type TradingDate,
} from '@/shared/tradingDay'
import { readWholeQueue } from '../queue/emergencySales'

/*
 * Which sales a drawer or a branch is held to: sales follow the calendar, cash follows the drawer. A branch's day counts
 * the sales that are filed under it. A terminal's drawer holds what came in since its shift was opened, midnight or not. A
 * time belongs to a window when it lies after its start and not after its end.
 */

const DAY_MS = 24 * 60 * 60 * 1000

interface DatedSale {
  created_at: string
  /** Missing while the sale waits on the till. */
  trading_date?: TradingDate | null
  effective_trading_date?: string | null
  is_historical_capture?: boolean | null
}

type Test = (sale: DatedSale) => boolean

interface WindowRule {
  belongs: Test
  /** No sale before this can belong. */
  earliest: number
}

const dayOf = (sale: DatedSale): TradingDate =>
  sale.trading_date ?? sale.effective_trading_date ?? safeTradingDate(sale.created_at)

async function windowRule(
  branchId: string,
  windowStartIso: string,
  windowEndIso: string,
  tradingDate?: TradingDate | null,
  terminalId?: string | null,
): Promise<WindowRule> {
  const [start, end] = [Date.parse(windowStartIso), Date.parse(windowEndIso)]
  const isInWindow: Test = ({ created_at }) => Date.parse(created_at) > start && Date.parse(created_at) <= end
  if (terminalId) {
    // What is captured for a past day was paid into no drawer of today.
    return { belongs: (sale) => !sale.is_historical_capture && isInWindow(sale), earliest: start }
  }
  if (!tradingDate) return { belongs: isInWindow, earliest: start }

  // What was sold after a day's close belongs to the next day that is closed, and to no later one.
  const last = await getNewestClosure(branchId, (closure) => closure.trading_date !== tradingDate)
  const lastDate = last?.trading_date && last.trading_date < tradingDate ? last.trading_date : null
  const lastBoundary = Date.parse(getClosureBoundaryIso(last) ?? '')
  const isLate: Test = (sale) =>
    !sale.is_historical_capture &&
    Date.parse(sale.created_at) > lastBoundary &&
    safeTradingDate(sale.created_at) === lastDate
  return {
    belongs(sale) {
      const day = dayOf(sale)
      if (day !== tradingDate) return day === lastDate && isLate(sale) && isInWindow(sale)
      // Filed here from another day, it may have been rung before the window.
      return isInWindow(sale) || safeTradingDate(sale.created_at) !== tradingDate
    },
    earliest: Date.parse(startOfTradingDayIso(lastDate ?? tradingDate)),
  }
}

const byTime = <Sale extends { created_at: string }>(sales: Sale[]) =>
  sales.sort((a, b) => Date.parse(a.created_at) - Date.parse(b.created_at))

interface WindowSales {
  sold: CachedSale[]
  /** Voided while they waited on a till. What was paid for them is still there. */
  discarded: CachedSale[]
}

/**
 * The sales of a cash-up window as this device knows them, the oldest first, with those that still wait here. With a
 * terminal only those that were paid there.
 */
export async function readCashUpWindow(
  branchId: string,
  windowStartIso: string,
  windowEndIso: string = backendNow().toISOString(),
  tradingDate?: TradingDate | null,
  terminalId?: string | null,
): Promise<WindowSales> {
  const rule = await windowRule(branchId, windowStartIso, windowEndIso, tradingDate, terminalId)
  // The two copies of a sale may be dated by different clocks, and must meet here all the same.
  const known = await cachedSalesSince(branchId, rule.earliest - DAY_MS)
  if (tradingDate && !terminalId) known.push(...(await cachedSalesOfDays(branchId, tradingDate)))
  const sales = new Map<string, CachedSale>()
  for (const sale of known) {
    const key = sale.client_sale_id ?? sale.id
    if (!sales.has(key) || sale.id !== sale.client_sale_id) sales.set(key, sale)
  }
  const ofWindow = byTime(
    [...sales.values()].filter(
      (sale) => (!terminalId || sale.terminal_id === terminalId) && rule.belongs(sale),
    ),
  )
  return {
    sold: ofWindow.filter(countsAsSold),
    discarded: ofWindow.filter(isDiscarded),
  }
}

export const getSalesForCashUpWindow = async (
  ...window: Parameters<typeof readCashUpWindow>
): Promise<CachedSale[]> => (await readCashUpWindow(...window)).sold

/** The sales of the window that wait in the queue, discarded ones too. Most have copies in the history. */
export async function getQueuedOfflineSalesForCashUpWindow(
  branchId: string,
  windowStartIso: string,
  windowEndIso: string = backendNow().toISOString(),
  tradingDate?: TradingDate | null,
  terminalId?: string | null,
): Promise<QueuedSale[]> {
  const rule = await windowRule(branchId, windowStartIso, windowEndIso, tradingDate, terminalId)
  const queue = await readWholeQueue().catch((): PendingQueueItem[] => [])
  const sales = queue.filter(isQueuedSale).filter(
    (record) =>
      record.sale.branch_id === branchId &&
      (!terminalId || record.sale.terminal_id === terminalId) &&
      rule.belongs({
        created_at: madeAt(record),
        effective_trading_date: record.sale.effective_trading_date,
        is_historical_capture: record.sale.is_historical_capture,
      }),
  )
  if (sales.length === 0) return sales
  // What the backend says of a sale counts, also that it was voided or belongs to another time.
  const oldest = Math.min(...sales.map((record) => Date.parse(madeAt(record))))
  const arrived = (await cachedSalesSince(branchId, oldest - DAY_MS)).filter(
    ({ id, client_sale_id }) => id !== client_sale_id,
  )
  const held = new Set(arrived.map(({ client_sale_id }) => client_sale_id))
  return sales.filter(({ client_sale_id }) => !held.has(client_sale_id))
}

const madeAt = ({ sale, created_at }: QueuedSale) => sale.created_at ?? created_at

/** Each sale of the window once: copies of the history, and what stands in the queue alone. None that was discarded. */
export async function readEachSaleOfWindow(
  ...window: Parameters<typeof readCashUpWindow>
): Promise<{ copies: CachedSale[]; waiting: QueuedSale[] }> {
  const copies = await getSalesForCashUpWindow(...window)
  const known = new Set(copies.map(({ client_sale_id }) => client_sale_id))
  const queued = await getQueuedOfflineSalesForCashUpWindow(...window)
  return {
    copies,
    waiting: queued.filter(({ client_sale_id, discarded }) => !discarded && !known.has(client_sale_id)),
  }
}
