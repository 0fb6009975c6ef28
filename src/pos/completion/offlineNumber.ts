import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { backendNow } from '@/device/backendClock'
import { applyHDCOrderNumberPrefix } from '@/device/historicalDayCapture'
import { lastNumberSegment } from '@/printing/escpos/lines'
import type { HistoricalCapture } from '@/sale/saleRows'
import { sastDateString } from '@/shared/tradingDay'
import type { PlaceSlice } from '../till/till'

const COUNTER_KEY = 'tillora.offlineOrderCounter.'

/**
 * Numbers begin anew at five in the morning. At midnight, two guests who wait for the same one would fetch each other's food.
 */
const NIGHT_MS = 5 * 60 * 60 * 1000

/**
 * What the receipt of a sale says that the backend has not numbered, such as CPT-OFF-T2031 for the 31st of the day at
 * CPT-T2. Slips and the kitchen call out what stands behind the last hyphen, so the terminal stands there too.
 */
export async function nextOfflineNumber(
  { branchData, session }: Pick<PlaceSlice, 'branchData' | 'session'>,
  capture: HistoricalCapture | null,
): Promise<string> {
  const count = await countUp(
    capture?.effective_trading_date ?? sastDateString(backendNow().getTime() - NIGHT_MS),
  )
  const terminal = lastNumberSegment(session?.terminal_code ?? '')
  const number = `${branchData?.code || 'OFF'}-OFF-${terminal}${String(count).padStart(3, '0')}`
  return capture ? applyHDCOrderNumberPrefix(number) : number
}

interface Counter {
  id: string
  kind: 'order_counter'
  count: number
}

/**
 * Browsers write local storage down late, so a power cut would bring numbers back that guests hold in their hands. The
 * database has them for good. Where it takes nothing, local storage counts on.
 */
async function countUp(date: string): Promise<number> {
  const id = COUNTER_KEY + date
  let count = noted(id) + 1
  const next = (known?: Counter): Counter => {
    count = Math.max(count, (known?.count ?? 0) + 1)
    return { id, kind: 'order_counter', count }
  }
  try {
    await offlineStorage.update(STORES.TILL_NOTES, [id], next)
  } catch (error) {
    console.warn('[POS] offline number not kept in the database:', error)
  }
  try {
    localStorage.setItem(id, String(count))
  } catch {
    // The database counts alone.
  }
  return count
}

function noted(key: string): number {
  try {
    return Number.parseInt(localStorage.getItem(key) ?? '', 10) || 0
  } catch {
    return 0
  }
}
